import type { ReactNode } from 'react';
import type { ChatMessage } from '../../foundation/chatMessage';
import { withoutAsc } from '../../foundation/fileKinds';
import { bodyKind, sharesLastLine } from './bubbles/bodyKind';
import type { BubbleColors } from './bubbles/bubbleColors';
import { lockOf } from './bubbles/Lock';
import type { ChatRow } from './bubbles/chatRow';
import { FileBody } from './bubbles/FileBody';
import { MediaLine, type MediaAction } from './bubbles/MediaLine';
import { CustomMessageText } from './bubbles/messageLinks';
import { timeSpace } from './bubbles/messageTime';
import { Sender } from './bubbles/Sender';
import { transferView } from './bubbles/transferView';
import { chatOperations } from './chatOperations';
import { formatFileSize } from './formatFileSize';
import { FullScreenHtml, HtmlBody } from './htmlBody';

/** The lock beside the time. */
const LOCK_SPACE = 17;

/** What a bubble says. */
export const messageText = chatOperations({
  renderMessageText(row: ChatRow, colors: BubbleColors): ReactNode {
    const content = this._renderContent(row, colors);
    if (!row.isRoom) return content;
    return (
      <>
        <Sender row={row} contacts={this.props} />
        {content}
      </>
    );
  },

  _renderContent(row: ChatRow, colors: BubbleColors): ReactNode {
    const { currentMessage: message, mediaLabels } = row;
    const caption = captionOf(message, mediaLabels);
    switch (this.hideItem && message.metadata.filename ? 'file' : bodyKind(message)) {
      case 'place':
        return this.renderLocationBubble(row, colors);
      case 'image':
        return this.renderMessageImage(row, caption, colors);
      case 'video':
        return this.renderMessageVideo(row, caption, colors);
      case 'audio':
        return this.renderMessageAudio(row, caption, colors);
      case 'file':
        return this._renderFile(row, caption, colors);
      case 'html':
        return <HtmlBody message={message} colors={colors} onFullScreen={this._showFullScreenHtml} />;
      default:
        return (
          <CustomMessageText
            text={caption}
            colors={colors}
            endSpace={sharesLastLine(message) ? timeSpace(row) + (lockOf(row) ? LOCK_SPACE : 0) : 0}
          />
        );
    }
  },

  /** Under a picture or a video, or beside a sound. One that waits to be sent can only be sent smaller or not. */
  _mediaLine(
    { currentMessage: message, transferProgress }: ChatRow,
    caption: string,
    colors: BubbleColors,
    actions: readonly MediaAction[],
  ): ReactNode {
    if (message.metadata.preview) return this.renderFullSizeToggle();
    return (
      <MediaLine
        caption={caption || withoutAsc(message.metadata.filename ?? '')}
        colors={colors}
        transfer={transferView(message, transferProgress[message._id])}
        actions={actions}
        onMenu={() => this.onLongMessagePress(message)}
        onCancel={() => this.cancelTransfer(message)}
      />
    );
  },

  _renderFile(
    { currentMessage: message, transferProgress }: ChatRow,
    caption: string,
    colors: BubbleColors,
  ): ReactNode {
    return (
      <FileBody
        message={message}
        caption={caption}
        transfer={transferView(message, transferProgress[message._id])}
        colors={colors}
        onDownload={() => this.downloadFile(message)}
        onCancel={() => this.cancelTransfer(message)}
      >
        {message.metadata.preview ? this.renderFullSizeToggle() : null}
      </FileBody>
    );
  },

  _showFullScreenHtml(fullScreenHtml: ChatMessage): void {
    this.props.setFullScreen(true);
    this.setState({ fullScreenHtml });
  },

  renderFullScreenHtml(): ReactNode {
    const { fullScreenHtml } = this.state;
    return fullScreenHtml ? <FullScreenHtml message={fullScreenHtml} onClose={this._closeFullScreenHtml} /> : null;
  },

  _closeFullScreenHtml(): void {
    this.props.setFullScreen(false);
    this.setState({ fullScreenHtml: null });
  },
});

/** What somebody has called it, or its own text. Files that wait to be sent also say how large they are. */
function captionOf({ _id, metadata, text }: ChatMessage, labels: ReadonlyMap<string, string>): string {
  const caption = metadata.label || (labels.get(_id) ?? text ?? '');
  return metadata.preview && metadata.filesize ? `${caption} of ${formatFileSize(metadata.filesize)}` : caption;
}
