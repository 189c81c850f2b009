import type { ChatMessage } from '../../foundation/chatMessage';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import { phone } from '../../platform/phone';
import { chatOperations } from './chatOperations';
import type { VideoFacts } from './chatState';
import { createThumbnailSafe } from './videoThumbnail';

/** Null while there is none. What a peer calls its still picture isn't looked at: only those that this phone has made. */
export function stillOf(
  { _id, direction, thumbnail, video }: ChatMessage,
  made: ReadonlyMap<string, VideoFacts> | undefined,
): string | null {
  const fresh = made?.get(_id);
  const isOwn = direction === 'outgoing' || thumbnail?.replace(/^file:\/\//, '').startsWith(`${phone.files.caches}/`);
  const still = fresh ? fresh.thumbnail : isOwn && thumbnail;
  return video && still ? `file://${still.replace(/^file:\/\//, '')}` : null;
}

export const videoStills = chatOperations({
  /** One after the other, for what is in view. A video that gives none isn't tried again while the chat is open. */
  _makeStills(messages: readonly ChatMessage[]): void {
    const isBusy = this._videosWithoutStill.length > 0;
    for (const message of messages) {
      const { _id, video } = message;
      if (!video || this._triedStills.has(_id) || stillOf(message, this.state.videoMetaCache)) continue;
      this._triedStills.add(_id);
      this._videosWithoutStill.push(message);
    }
    if (!isBusy && this._videosWithoutStill.length > 0) void this._makeNextStill();
  },

  async _makeNextStill(): Promise<void> {
    for (
      let message = this._videosWithoutStill[0];
      message && this.owned.lasts;
      message = this._videosWithoutStill[0]
    ) {
      await this._makeStill(message);
      this._videosWithoutStill.shift();
    }
  },

  async _makeStill({ _id, metadata, video }: ChatMessage): Promise<void> {
    try {
      const thumbnail = await createThumbnailSafe({ url: video!, timeMs: 1000 });
      console.log('Thumbnail ready for video ', `${_id}:`, thumbnail);
      if (!this.owned.lasts) return;
      this.setState(({ videoMetaCache }) => ({
        videoMetaCache: new Map(videoMetaCache).set(_id, { thumbnail, width: 512, height: 512 }),
      }));
      if (metadata.transfer_id)
        void this.props.updateFileTransferMetadata(metadata as FileTransferMetadata, 'thumbnail', thumbnail);
    } catch (error) {
      console.log('Thumbnail generation failed:', (error as Error).message);
    }
  },

  /** The phone has cleared its caches, or another device of the user has made it. */
  _stillIsMissing(message: ChatMessage): void {
    this.setState(
      ({ videoMetaCache }) => ({ videoMetaCache: new Map(videoMetaCache).set(message._id, {}) }),
      () => this._makeStills([message]),
    );
  },
});
