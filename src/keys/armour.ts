import { phone } from '../platform/phone';
import { publicKeyBodies } from './keyPackets';

const kinds = { 'PUBLIC KEY BLOCK': 'public', 'PRIVATE KEY BLOCK': 'private', MESSAGE: 'message' } as const;
type Marked = keyof typeof kinds;
type Kind = (typeof kinds)[Marked];

const marks = new RegExp(`-----(BEGIN|END) PGP (${Object.keys(kinds).join('|')})-----`, 'g');

/** The armoured blocks in a text, by kind, each from its first mark to its last. */
export function findBlocks(text: string): Record<Kind, string[]> {
  const blocks: Record<Kind, string[]> = { public: [], private: [], message: [] };
  let begin: RegExpExecArray | null = null;
  for (const mark of text.matchAll(marks)) {
    if (mark[1] === 'BEGIN') {
      begin = mark;
    } else if (begin && begin[2] === mark[2]) {
      blocks[kinds[mark[2] as Marked]].push(text.slice(begin.index, mark.index + mark[0].length));
      begin = null;
    }
  }
  return blocks;
}

/** Mail and other clients change the ends of lines. */
export const sameKey = (one: string, other: string): boolean => plain(one) === plain(other);
const plain = (key: string): string => key.replaceAll('\r', '').trim();

export interface PgpKeyId {
  type: 'primary' | 'subkey';
  /** 40 hexadecimal digits, as people compare them. */
  fingerprint: string;
  /** The last 16 of them. */
  keyId: string;
}

/** The keys of an armoured public key, else of a private one. Nothing for a text that can't be read. */
export function pgpKeyIds(armour: string): PgpKeyId[] {
  const blocks = findBlocks(armour);
  const block = blocks.public[0] ?? blocks.private[0];
  if (!block) return [];
  try {
    return publicKeyBodies(bytesOf(block)).map(({ isPrimary, body }) => {
      const fingerprint = phone.crypto.sha1(Uint8Array.of(0x99, body.length >> 8, body.length, ...body)).toUpperCase();
      return { type: isPrimary ? 'primary' : 'subkey', fingerprint, keyId: fingerprint.slice(-16) };
    });
  } catch {
    return [];
  }
}

function bytesOf(block: string): Uint8Array {
  const lines = block.split(/\r?\n/).slice(1, -1);
  const data = lines.filter((line) => !line.includes(':') && !line.startsWith('='));
  return phone.crypto.fromBase64(data.join('').replace(/\s/g, ''));
}
