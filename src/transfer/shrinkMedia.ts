import { isImage, isVideo } from '../foundation/fileKinds';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { phone } from '../platform/phone';

const LONGEST_EDGE = 1200;
const SMALL_IMAGE_BYTES = 1_048_576;
const SMALL_VIDEO_EDGE = 1000;
const SMALL_VIDEO_BITS_PER_SECOND = 1_600_000;

type Measures = Pick<FileTransferMetadata, 'filesize' | 'width' | 'height'>;

/** A GIF drawn anew would stand still, and others would come out in another format than their name says. */
export function canShrink({ filename, filetype }: FileTransferMetadata): boolean {
  if (!isImage(filename, filetype)) return isVideo(filename, filetype);
  return filetype ? /^image\/(jpe?g|png|webp)$/.test(filetype) : /\.(jpe?g|png)$/i.test(filename);
}

/** Makes the copy that will be sent smaller, where that pays. Answers what has changed in it. */
export async function shrinkMedia(path: string, transfer: FileTransferMetadata): Promise<Measures> {
  const smaller = `${path}.tmp`;
  try {
    return isImage(transfer.filename, transfer.filetype)
      ? await shrinkImage(path, smaller)
      : await shrinkVideo(path, smaller, transfer);
  } finally {
    await phone.files.remove(smaller).catch(() => undefined); // it has taken the copy's place, or was never made
  }
}

async function shrinkImage(path: string, smaller: string): Promise<Measures> {
  const { width, height } = await phone.images.size(path);
  const { size } = await phone.files.stat(path);
  const isSmall = Math.max(width, height) <= LONGEST_EDGE && size <= SMALL_IMAGE_BYTES;
  const drawn = await phone.images.shrink(path, smaller, LONGEST_EDGE);
  const { size: filesize } = await phone.files.stat(smaller);
  // A small one is drawn anew only to lose what it tells about its place and its camera.
  if (!isSmall && filesize >= size) return {};
  await phone.files.move(smaller, path);
  return { ...drawn, filesize };
}

async function shrinkVideo(path: string, smaller: string, video: FileTransferMetadata): Promise<Measures> {
  const { width = Infinity, height = Infinity, duration = 0 } = video;
  const { size } = await phone.files.stat(path);
  const isSmall = Math.max(width, height) <= SMALL_VIDEO_EDGE && (size * 8) / duration <= SMALL_VIDEO_BITS_PER_SECOND;
  if (isSmall) return {};
  const made = await phone.images.compressVideo(path, smaller);
  const { size: filesize } = await phone.files.stat(made);
  if (filesize >= size) return {};
  await phone.files.move(made, path);
  return { filesize };
}
