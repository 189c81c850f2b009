import type { ChatMessage } from '../../foundation/chatMessage';
import { FILE } from '../../foundation/contentTypes';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import { phone } from '../../platform/phone';
import type { Asset, MediaAnswer, MediaOptions } from '../../platform/pickers';
import { chatOperations } from './chatOperations';
import { type ChatState, nothingPicked, nothingWritten } from './chatState';
import * as documentPicker from './documentPickerCompat';
import { createThumbnailSafe } from './videoThumbnail';

const media: MediaOptions = { mediaType: 'mixed', maxWidth: 4000, maxHeight: 4000 };

/** A picker that never answers must not keep the chat covered. */
const PICKING_MS = 45_000;

export const CAPTION_PLACEHOLDER = 'Add a note, or just click Send...';
const NOT_SENT = 'The file could not be sent';

export type PickedFiles = Pick<ChatState, 'sharingAssets' | 'sharingMessages'>;

/** What the picker has left here. The files of other apps stay. */
export function removePicked(files: readonly Pick<Asset, 'uri'>[]): void {
  for (const { uri } of files)
    if (uri.startsWith('file://'))
      phone.files.remove(uri).catch((error: Error) => console.log('Error deleting temporary file', error.message));
}

/** Pictures and videos are picked, wait in the conversation's place for a word about them, and leave or are thrown away. */
export const attaching = chatOperations({
  aquireFromCamera(): void {
    void this._pickMedia(async () => {
      if (!(await this.props.requestCameraPermission())) return { didCancel: true };
      return phone.pickers.camera({ ...media, quality: 0.8, cameraType: 'front', saveToPhotos: true });
    });
  },

  launchImageLibrary(): void {
    void this._pickMedia(() => phone.pickers.library({ ...media, selectionLimit: 10 }));
  },

  /** However it ends, the conversation is back, unless something waits to be sent to the person it was picked for. */
  async _pickMedia(ask: () => Promise<MediaAnswer>): Promise<void> {
    const { contactStartShare, contactStopShare, postSystemNotification, selectedContact } = this.props;
    const pick = {};
    this._pick = pick;
    contactStartShare();
    this.setState({ gettingSharedAsset: true });
    const stopWaiting = this.owned.after(PICKING_MS, () => this.setState({ gettingSharedAsset: false }));
    const picked = await this._pickedFiles(ask, selectedContact!.uri).catch((error: Error) => {
      console.log('Picker error:', error.message);
      postSystemNotification(NOT_SENT);
    });
    stopWaiting();
    if (this._pick !== pick) {
      if (picked) this._leavePicked(picked);
      return;
    }
    this._pick = null;
    this.setState({ gettingSharedAsset: false });
    if (!picked) return contactStopShare();
    this.setState({ ...picked, fullSize: false, placeholder: CAPTION_PLACEHOLDER }, this.scrollToBottom);
  },

  /** Null when there are none. */
  async _pickedFiles(ask: () => Promise<MediaAnswer>, address: string): Promise<PickedFiles | null> {
    const { assets: sharingAssets = [], errorCode, errorMessage } = await ask();
    if (errorCode) throw new Error(errorMessage ?? errorCode);
    const sharingMessages = await this.assetSharingCallback(sharingAssets, address);
    return sharingMessages.length > 0 ? { sharingAssets, sharingMessages } : null;
  },

  /** What the conversation shows of picked files while they wait: like all it shows, the last comes first. */
  async assetSharingCallback(assets: readonly Asset[], address: string): Promise<ChatMessage[]> {
    const previews: ChatMessage[] = [];
    for (const asset of assets) {
      const preview = await this.props.file2ChatMessage({ ...asset, preview: true }, address);
      if (!preview) continue;
      if (preview.video && !preview.thumbnail) await this._addStill(preview, preview.video);
      previews.push(preview);
    }
    return previews.toReversed();
  },

  async _addStill(message: ChatMessage, video: string): Promise<void> {
    const thumbnail = await this._generateVideoThumbnail(video);
    if (!thumbnail) return;
    message.thumbnail = message.metadata.thumbnail = thumbnail;
    this.setState(({ videoMetaCache }) => ({
      videoMetaCache: new Map(videoMetaCache).set(message._id, { thumbnail, width: 512, height: 512 }),
    }));
  },

  async _generateVideoThumbnail(url: string): Promise<string | null> {
    try {
      return await createThumbnailSafe({ url, timeMs: 1000 });
    } catch (error) {
      console.log('Thumbnail generation failed (preview):', (error as Error).message);
      return null;
    }
  },

  /** All are handed over at once: should the app end now, none is lost. What can't be kept stays, and the user hears of it. */
  async sharePendingFiles(): Promise<void> {
    const { sharingMessages, text } = this.state;
    if (this._sharing === sharingMessages || sharingMessages.length === 0) return;
    this._sharing = sharingMessages;
    this.textInputRef.current?.blur();
    const [caption, now] = [text.trim(), new Date()];
    const left = new Set(sharingMessages);
    const leaving = sharingMessages.toReversed().map(async (message, place) => {
      const { receiver, transfer_id: messageId } = message.metadata as FileTransferMetadata;
      const createdAt = new Date(now.getTime() + place); // they keep their order, below what was said meanwhile
      if (caption) this._say({ messageId, action: 'label', value: caption }, now, receiver.uri);
      if (await this.uploadFile({ ...message, createdAt })) left.delete(message);
    });
    await Promise.all(leaving);
    if (this.state.sharingMessages !== sharingMessages) return; // thrown away meanwhile
    if (left.size > 0) {
      this.props.postSystemNotification(NOT_SENT);
      return this.setState({ sharingMessages: [...left] });
    }
    // What has been written meanwhile is the next message.
    const next = this._draft.text === text ? '' : this._draft.text;
    this._write({ text: next, replyingTo: null });
    this.setState(nothingPicked, this.scrollToBottom);
  },

  /** True once the phone has the file: from then on it can't be lost. */
  uploadFile(message: ChatMessage): Promise<boolean> {
    const { contactStopShare, sendMessage } = this.props;
    const isSpare = message.metadata.path?.startsWith('file://');
    const { fullSize } = this.state;
    const metadata = { ...message.metadata, preview: false, fullSize, isSpare } as ChatMessage['metadata'];
    contactStopShare();
    return sendMessage(metadata.receiver!.uri, { ...message, metadata }, FILE);
  },

  deleteSharingAssets(): void {
    removePicked(this.state.sharingAssets);
    this.textInputRef.current?.blur();
    this._write(nothingWritten);
    this.setState(nothingPicked);
    this.props.contactStopShare();
  },

  async _pickDocument(): Promise<void> {
    const { file2ChatMessage, postSystemNotification, requestStoragePermission, selectedContact } = this.props;
    if ((await requestStoragePermission()) === false) return; // iOS doesn't ask
    try {
      const type = [documentPicker.types.allFiles];
      const [document] = await documentPicker.pick({ type, mode: 'import', allowMultiSelection: false });
      const message = document?.fileCopyUri && (await file2ChatMessage(document.fileCopyUri, selectedContact!.uri));
      if (!message) throw new Error(document?.copyError ?? 'File URI is undefined or null');
      removePicked([document]);
      if (!(await this.uploadFile(message))) postSystemNotification(NOT_SENT);
    } catch (error) {
      if (documentPicker.isCancel(error)) return console.log('User cancelled file picker');
      console.log('DocumentPicker err =>', (error as Error).message);
      postSystemNotification(NOT_SENT);
    }
  },

  /** In the grid of a burst. */
  thumbnailSelectionChanged(_: unknown, { id }: { id: string }): void {
    this.setState(({ selectedImages }) => ({
      selectedImages: selectedImages.includes(id)
        ? selectedImages.filter((one) => one !== id)
        : [...selectedImages, id],
    }));
  },
});
