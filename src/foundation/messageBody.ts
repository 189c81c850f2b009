import { CHUNK_MARKER_CHARS } from './constants';

const { FOPEN, FCLOSE, SEP, ZERO, ONE } = CHUNK_MARKER_CHARS;

export function utf8ByteLength(text: string): number {
  let bytes = 0;
  for (const character of text) {
    const code = character.codePointAt(0)!;
    bytes += code <= 0x7f ? 1 : code <= 0x7ff ? 2 : code <= 0xffff ? 3 : 4;
  }
  return bytes;
}

const inBinary = (value: number): string => value.toString(2).replaceAll('0', ZERO).replaceAll('1', ONE);

/** Invisible in front of each part of a long text: which text, which part, how many there are. */
export const encodeChunkMarker = (groupId: number, index: number, total: number): string =>
  FOPEN + [groupId, index, total].map(inBinary).join(SEP) + FCLOSE;

export const isPgpEncryptedBody = (body: unknown): body is string =>
  typeof body === 'string' &&
  body.trimStart().startsWith('-----BEGIN PGP MESSAGE-----') &&
  body.includes('-----END PGP MESSAGE-----');
