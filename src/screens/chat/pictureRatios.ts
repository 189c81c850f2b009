import { type ChatMessage, reservedImageAspect } from '../../foundation/chatMessage';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import type { ImageSize } from '../../platform/images';
import { chatOperations } from './chatOperations';

/** The list is still for so long before it may change its rows' heights. */
const REST_MS = 400;
const SAME_RATIO = 0.01;
const SAME_DIMENSIONS = 0.02;
/** What peers say about their pictures must not tear the conversation apart. */
const MOST_TO_ONE = 20;

/** Width by height of a picture's place in its bubble. */
export const boxRatio = (ratio: number): number => Math.min(MOST_TO_ONE, Math.max(1 / MOST_TO_ONE, ratio));

/** As measured on this phone, else as its sender says. */
export const ratioOf = ({ _id, metadata }: ChatMessage, measured: ReadonlyMap<string, number> | undefined): number =>
  boxRatio(measured?.get(_id) ?? reservedImageAspect(metadata));

export const pictureRatios = chatOperations({
  /** A picture has come into view, and says how large it is. */
  recordImageAspect(message: ChatMessage, { height, width }: ImageSize): void {
    if (!(width > 0 && height > 0)) return;
    const isWaiting = this._measuredPictures.size > 0;
    this._measuredPictures.set(message._id, { message, size: { width, height } });
    if (!isWaiting) this._applyImageAspects();
  },

  /** All together, once the list has come to rest. */
  _applyImageAspects(): void {
    const left = this._movedAt + REST_MS - Date.now();
    if (left > 0) return void this.owned.after(left, this._applyImageAspects);
    const measured = [...this._measuredPictures.values()];
    this._measuredPictures.clear();
    const changes = measured.flatMap(({ message, size }) => {
      const ratio = size.width / size.height;
      const known = this.state.imageAspectRatios.get(message._id) ?? reservedImageAspect(message.metadata);
      return Math.abs(known - ratio) > SAME_RATIO ? [[message._id, ratio] as const] : [];
    });
    if (changes.length > 0)
      this.setState(({ imageAspectRatios }) => ({ imageAspectRatios: new Map([...imageAspectRatios, ...changes]) }));
    for (const { message, size } of measured) this.maybePersistImageDimensions(message, size);
  },

  /** The next time, its place is right from the beginning. */
  maybePersistImageDimensions({ _id, metadata }: ChatMessage, size: ImageSize): void {
    const { height = 0, preview, transfer_id, width = 0 } = metadata;
    if (!transfer_id || preview || this._keptDimensions.has(_id)) return;
    const ratio = size.width / size.height;
    if (width > 0 && height > 0 && Math.abs(width / height - ratio) <= SAME_DIMENSIONS) return;
    this._keptDimensions.add(_id);
    void this.props.updateFileTransferMetadata(metadata as FileTransferMetadata, 'dimensions', size);
  },
});
