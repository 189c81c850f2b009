import { isImage, isVideo } from '../foundation/fileKinds';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { phone } from '../platform/phone';
import { blankPlace, blankPlaceOfVideo, BOX_HEAD_BYTES, boxOf } from './placeInFiles';

const LONGEST_EDGE = 1200;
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
  // Whatever it weighs then: drawn anew, it tells nothing about its place and its camera.
  const drawn = await phone.images.shrink(path, smaller, LONGEST_EDGE);
  const { size: filesize } = await phone.files.stat(smaller);
  await phone.files.move(smaller, path);
  return { ...drawn, filesize };
}

async function shrinkVideo(path: string, smaller: string, video: FileTransferMetadata): Promise<Measures> {
  const { width = Infinity, height = Infinity, duration = 0 } = video;
  const { size } = await phone.files.stat(path);
  const isSmall = Math.max(width, height) <= SMALL_VIDEO_EDGE && (size * 8) / duration <= SMALL_VIDEO_BITS_PER_SECOND;
  if (isSmall) return hidePlace(path, video);
  const made = await phone.images.compressVideo(path, smaller);
  const { size: filesize } = await phone.files.stat(made);
  if (made === path || filesize >= size) return hidePlace(path, video);
  await phone.files.move(made, path);
  return { filesize };
}

/** Of what leaves as it is: nobody learns from it where it was taken. */
export async function hidePlace(
  path: string,
  { filename, filetype }: Partial<FileTransferMetadata>,
): Promise<Measures> {
  if (isImage(filename, filetype)) {
    const content = await phone.files.readBytes(path);
    if (blankPlace(content)) await phone.files.writeBytes(path, content);
  } else if (isVideo(filename, filetype)) await hidePlaceOfVideo(path);
  return {};
}

/** A film doesn't have to fit into memory: only what describes it is read. */
async function hidePlaceOfVideo(path: string): Promise<void> {
  const { readBytes, stat, writeBytes } = phone.files;
  const { size } = await stat(path);
  for (let at = 0; at + BOX_HEAD_BYTES <= size; ) {
    const { describes, length } = boxOf(await readBytes(path, BOX_HEAD_BYTES, at), size - at);
    if (length < 8) return; // no such file
    const box = describes ? await readBytes(path, length, at) : null;
    if (box && blankPlaceOfVideo(box)) await writeBytes(path, box, at);
    at += length;
  }
}
