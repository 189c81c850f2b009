import type { ReactNode } from 'react';
import { VideoPlayer } from '../../core/ui/VideoPlayer';
import { type ViewedPicture, ZoomViewer } from '../../core/ui/ZoomViewer';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import { isFetched } from './bubbles/thumbnails';
import { chatOperations } from './chatOperations';

/** A picture or a video as large as the screen. The chat stays where it is behind it. */
export const fullScreenViewers = chatOperations({
  onImagePress({ _id }: ChatMessage): void {
    this._viewPictures([_id], _id);
  },

  /** One of several that can be leafed through. */
  _viewPictures(ids: readonly string[], startAt: string): void {
    this.props.setFullScreen(true);
    this.setState({ viewer: { ids, startAt } });
  },

  renderFullScreenImage(): ReactNode {
    const { sharingMessages, viewer } = this.state;
    if (!viewer) return null;
    const messages = this._viewableById(sharingMessages.length > 0 ? sharingMessages : this.renderMessages);
    const pictures = viewer.ids.flatMap((id) => {
      const message = messages.get(id);
      return message ? this._viewed(message) : [];
    });
    return (
      <ZoomViewer
        pictures={pictures}
        startAt={viewer.startAt}
        onFetch={(id) => this._fetchPicture(messages.get(id))}
        onClose={this._closeViewer}
      />
    );
  },

  _viewed(message: ChatMessage): ViewedPicture {
    const { _id: id, image = null, metadata } = message;
    const isComing = isFetched(this.props.transferProgress[id]);
    return { id, source: image, rotation: this._rotationOf(message), isComing, canFetch: !!metadata.url };
  },

  _fetchPicture(message: ChatMessage | undefined): void {
    if (!message) return;
    const { transfer_id, url } = message.metadata;
    console.log('[image-viewer] manual download', `msgId=${message._id} transferId=${transfer_id} url=${url}`);
    void this.props.downloadFile(message.metadata as FileTransferMetadata, true);
  },

  _closeViewer(turned: ReadonlyMap<string, number>): void {
    this.exitFullScreen();
    this.onRotateImage(turned);
  },

  /** Also when the app leaves the foreground: then nobody has decided how a picture is to stand. */
  exitFullScreen(): void {
    if (!this.state.viewer) return;
    this.props.setFullScreen(false);
    this.setState({ viewer: null });
  },

  onRotateImage(turned: ReadonlyMap<string, number>): void {
    for (const [id, degrees] of turned) this.saveRotation(id, degrees);
  },

  openVideoModal(modalVideoUri: string): void {
    this.setState({ modalVideoUri });
  },

  closeVideoModal(): void {
    this.setState({ modalVideoUri: null });
  },

  renderVideoPlayer(): ReactNode {
    const { modalVideoUri } = this.state;
    return modalVideoUri ? <VideoPlayer source={modalVideoUri} onClose={this.closeVideoModal} /> : null;
  },
});
