import type { Run } from '../Run';
import { toBase64 } from './encoding';
import { readBytes, type StoredFile } from './Folder';

/** Only what can't run scripts: a received page or drawing that does must not open in the app's origin. */
const viewableTypes = new Map([
  ['avif', 'image/avif'],
  ['bmp', 'image/bmp'],
  ['gif', 'image/gif'],
  ['heic', 'image/heic'],
  ['jpeg', 'image/jpeg'],
  ['jpg', 'image/jpeg'],
  ['png', 'image/png'],
  ['webp', 'image/webp'],
  ['m4v', 'video/mp4'],
  ['mov', 'video/quicktime'],
  ['mp4', 'video/mp4'],
  ['webm', 'video/webm'],
  ['aac', 'audio/aac'],
  ['m4a', 'audio/mp4'],
  ['mp3', 'audio/mpeg'],
  ['ogg', 'audio/ogg'],
  ['opus', 'audio/ogg'],
  ['wav', 'audio/wav'],
  ['log', 'text/plain'],
  ['txt', 'text/plain'],
  ['pdf', 'application/pdf'],
]);

/** Null when the phone shows no such file. */
export const viewableType = (path: string): string | null =>
  viewableTypes.get(path.slice(path.lastIndexOf('.') + 1).toLowerCase()) ?? null;

/** An address for the views of one run of the app, taken back when the run ends. */
export async function viewUrl({ content }: StoredFile, path: string, run: Run): Promise<string> {
  const type = viewableType(path) ?? 'application/octet-stream';
  if (content instanceof Uint8Array) return `data:${type};base64,${toBase64(await readBytes(content))}`;
  const url = URL.createObjectURL(content.slice(0, content.size, type));
  run.over.addEventListener('abort', () => URL.revokeObjectURL(url));
  return url;
}
