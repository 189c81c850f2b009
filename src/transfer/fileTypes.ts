import { phone } from '../platform/phone';

const HEAD_BYTES = 512;

/** What files of a type hold at a place near their beginning, in Latin-1. */
const marks: [place: number, text: string, type: string][] = [
  [0, '\xff\xd8\xff', 'image/jpeg'],
  [0, '\x89PNG', 'image/png'],
  [0, 'GIF8', 'image/gif'],
  [0, '%PDF', 'application/pdf'],
  [0, 'PK\x03\x04', 'application/zip'],
  [4, 'ftypM4A', 'audio/mp4'],
  [4, 'ftyphei', 'image/heic'],
  [4, 'ftypmif1', 'image/heic'],
  [4, 'ftyp', 'video/mp4'],
  [0, 'OggS', 'audio/ogg'],
  [0, 'ID3', 'audio/mpeg'],
  [0, '\xff\xfb', 'audio/mpeg'],
  [8, 'WAVE', 'audio/wav'],
  [0, '\x1aE\xdf\xa3', 'video/webm'],
];

/** Looks at the first bytes of a file that came without its type. Undefined when they say nothing. */
export async function sniffFileType(path: string): Promise<string | undefined> {
  const head = await phone.files.readBytes(path, HEAD_BYTES, 0);
  const start = Array.from(head, (byte) => String.fromCharCode(byte)).join('');
  const known = marks.find(([place, text]) => start.startsWith(text, place))?.[2];
  return known ?? (isText(head) ? 'text/plain' : undefined);
}

/** The last character may have been cut in the middle. */
function isText(head: Uint8Array): boolean {
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(head, { stream: true });
    return head.length > 0 && !head.includes(0);
  } catch {
    return false;
  }
}
