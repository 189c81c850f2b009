import { MAX_ENCRYPT_FILE_SIZE } from './constants';
import type { FileTransferMetadata } from './fileTransferMetadata';

const units = ['B', 'KB', 'MB', 'GB', 'TB'];
const MB = 1024 ** 2;
const GB = 1024 ** 3;

/** In the largest unit that fits, rounded up. */
export function formatBytes(bytes: number): string {
  let unit = 0;
  while (unit < units.length - 1 && bytes >= 1024 ** (unit + 1)) unit++;
  return `${Math.ceil(bytes / 1024 ** unit)} ${units[unit]}`;
}

/** In KB or more, rounded up. */
export function beautySize(bytes: number): string {
  if (bytes > GB) return `${Math.ceil(bytes / GB)} GB`;
  if (bytes > MB) return `${Math.ceil(bytes / MB)} MB`;
  return `${Math.ceil(bytes / 1024)} KB`;
}

/** Larger files travel as they are: encrypting them takes a phone too long. Not so recorded calls, which leave unasked. */
export function isFileEncryptable(file: Partial<FileTransferMetadata>, limit?: number | null): boolean {
  return file.call_recording === true || !((file.filesize ?? 0) > (limit && limit > 0 ? limit : MAX_ENCRYPT_FILE_SIZE));
}
