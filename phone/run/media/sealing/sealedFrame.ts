/**
 * A sealed frame: clear head | sealed body with its tag | counter | key id | clear bytes | mark. The head says to those on
 * the way what kind of frame it is, and is proven by the tag.
 */
export interface SealingKey {
  readonly key: CryptoKey;
  readonly salt: Uint8Array;
  readonly keyId: number;
  /** All tracks that share the key count together: the same number twice would give away what both frames say. */
  next: number;
  /** The other side seals with it. */
  hasOpened: boolean;
}

const MARK = [0x6e, 0x76, 0xe2, 0x5e];
const TAIL_BYTES = 10;
const TAG_BYTES = 16;
/** Only AV1 has it. Whoever cuts its frames into packets reads their headers: they see one unit that means nothing. */
const AV1_CLEAR_BYTES = 1;
const AV1_UNIT = 0x08;
const HAS_EXTENSION = 0x04;
const HAS_SIZE = 0x02;

export async function makeSealingKey(key: string, salt: string, keyId: number): Promise<SealingKey> {
  if (!/^[\da-f]{32}$/i.test(key) || !/^[\da-f]{16}$/i.test(salt)) throw new Error('No key for frames');
  const usable = await crypto.subtle.importKey('raw', bytesOf(key), 'AES-GCM', false, ['encrypt', 'decrypt']);
  return { key: usable, salt: bytesOf(salt), keyId, next: 0, hasOpened: false };
}

export async function sealFrame(frame: Uint8Array, sealing: SealingKey, clearBytes: number): Promise<Uint8Array> {
  const counter = sealing.next++;
  if (counter > 0xffffffff) throw new Error('The key has served too often');
  const isWhole = clearBytes === AV1_CLEAR_BYTES;
  const head = isWhole ? new Uint8Array() : frame.slice(0, clearBytes);
  const body = await crypto.subtle.encrypt(settings(sealing, counter, head), sealing.key, frame.slice(head.length));
  const tail = new Uint8Array(TAIL_BYTES);
  new DataView(tail.buffer).setUint32(0, counter);
  tail.set([sealing.keyId, clearBytes, ...MARK], 4);
  return join(isWhole ? Uint8Array.of(AV1_UNIT) : head, new Uint8Array(body), tail);
}

export function isSealed(frame: Uint8Array): boolean {
  return frame.length >= TAIL_BYTES + TAG_BYTES && MARK.every((byte, at) => frame.at(at - MARK.length) === byte);
}

/** Null for a frame that was sealed with another key, or changed on its way. */
export async function openFrame(sealed: Uint8Array, { key, keyId, salt }: SealingKey): Promise<Uint8Array | null> {
  const tailAt = sealed.length - TAIL_BYTES;
  const tail = new DataView(sealed.buffer, sealed.byteOffset + tailAt, TAIL_BYTES);
  const clearBytes = tail.getUint8(5);
  const isWhole = clearBytes === AV1_CLEAR_BYTES;
  const head = isWhole ? new Uint8Array() : sealed.slice(0, clearBytes);
  const body = sealed.slice(isWhole ? unitHeaderLength(sealed) : clearBytes, tailAt);
  if (tail.getUint8(4) !== keyId) return null;
  try {
    const opened = await crypto.subtle.decrypt(settings({ salt }, tail.getUint32(0), head), key, body);
    return join(head, new Uint8Array(opened));
  } catch {
    return null;
  }
}

function settings({ salt }: Pick<SealingKey, 'salt'>, counter: number, head: Uint8Array<ArrayBuffer>): AesGcmParams {
  const iv = new Uint8Array(12);
  iv.set(salt);
  new DataView(iv.buffer).setUint32(8, counter);
  return { name: 'AES-GCM', iv, additionalData: head };
}

/** On its way the unit got its size written in front, seven bits a byte. */
function unitHeaderLength(frame: Uint8Array): number {
  const first = frame[0] ?? 0;
  let length = first & HAS_EXTENSION ? 2 : 1;
  if (first & HAS_SIZE) while ((frame[length++] ?? 0) & 0x80);
  return length;
}

function join(...parts: Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}

const bytesOf = (hexadecimal: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(hexadecimal.match(/../g) ?? [], (byte) => parseInt(byte, 16));
