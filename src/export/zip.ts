import { crc32 } from '../foundation/crc32';
import { toBytes } from './exportMessages';

/** Stored, not compressed: what phones keep is compressed already. */
export interface ZipEntry {
  /** With "/" between folders. */
  name: string;
  /** Bytes; the data is cut or filled up to exactly as many. */
  size: number;
  /** From the beginning at each call. */
  chunks(): AsyncIterable<Uint8Array>;
}

const LOCAL = 0x04034b50;
const CENTRAL = 0x02014b50;
const END_64 = 0x06064b50;
const END_64_LOCATOR = 0x07064b50;
const END = 0x06054b50;
const NAMES_IN_UTF8 = 0x0800;
const FULL_16 = 0xffff;
const FULL_32 = 0xffffffff;
const END_64_BYTES = 56;

type Field = [bytes: 2 | 4 | 8, value: number];

/** Little-endian numbers, one after the other. */
function pack(fields: Field[], ...tails: Uint8Array[]): Uint8Array {
  const length = fields.reduce((sum, [bytes]) => sum + bytes, 0);
  const packed = new Uint8Array(length + tails.reduce((sum, tail) => sum + tail.length, 0));
  const view = new DataView(packed.buffer);
  let at = 0;
  for (const [bytes, value] of fields) {
    if (bytes === 2) view.setUint16(at, value, true);
    else if (bytes === 4) view.setUint32(at, value, true);
    else view.setBigUint64(at, BigInt(value), true);
    at += bytes;
  }
  for (const tail of tails) {
    packed.set(tail, at);
    at += tail.length;
  }
  return packed;
}

/** Where the numbers of the usual format end, an entry carries the long ones behind its name. */
const isLong = (size: number, offset: number): boolean => size >= FULL_32 || offset >= FULL_32;

function localHead({ name, size }: ZipEntry, crc: number): Uint8Array {
  const path = toBytes(name);
  const extra =
    size >= FULL_32
      ? pack([
          [2, 1],
          [2, 16],
          [8, size],
          [8, size],
        ])
      : new Uint8Array();
  const shown = size >= FULL_32 ? FULL_32 : size;
  return pack(
    [
      [4, LOCAL],
      [2, extra.length ? 45 : 20],
      [2, NAMES_IN_UTF8],
      [2, 0],
      [4, 0x00210000], // 1 January 1980: the day is in the folder's name
      [4, crc],
      [4, shown],
      [4, shown],
      [2, path.length],
      [2, extra.length],
    ],
    path,
    extra,
  );
}

function centralHead({ name, size }: ZipEntry, crc: number, offset: number): Uint8Array {
  const path = toBytes(name);
  const long = isLong(size, offset);
  const extra = long
    ? pack([
        [2, 1],
        [2, 24],
        [8, size],
        [8, size],
        [8, offset],
      ])
    : new Uint8Array();
  const shown = (value: number): number => (long ? FULL_32 : value);
  return pack(
    [
      [4, CENTRAL],
      [2, 45],
      [2, long ? 45 : 20],
      [2, NAMES_IN_UTF8],
      [2, 0],
      [4, 0x00210000],
      [4, crc],
      [4, shown(size)],
      [4, shown(size)],
      [2, path.length],
      [2, extra.length],
      [2, 0],
      [2, 0],
      [2, 0],
      [4, 0],
      [4, shown(offset)],
    ],
    path,
    extra,
  );
}

function closing(count: number, size: number, offset: number): Uint8Array {
  const isLarge = count >= FULL_16 || isLong(size, offset);
  const end = pack([
    [4, END],
    [2, 0],
    [2, 0],
    [2, Math.min(count, FULL_16)],
    [2, Math.min(count, FULL_16)],
    [4, Math.min(size, FULL_32)],
    [4, Math.min(offset, FULL_32)],
    [2, 0],
  ]);
  if (!isLarge) return end;
  const long = pack([
    [4, END_64],
    [8, END_64_BYTES - 12],
    [2, 45],
    [2, 45],
    [4, 0],
    [4, 0],
    [8, count],
    [8, count],
    [8, size],
    [8, offset],
  ]);
  return pack(
    [],
    long,
    pack([
      [4, END_64_LOCATOR],
      [4, 0],
      [8, offset + size],
      [4, 1],
    ]),
    end,
  );
}

/** Known before any data is read. */
export function zipContentLength(entries: readonly ZipEntry[]): number {
  let offset = 0;
  let central = 0;
  for (const entry of entries) {
    central += centralHead(entry, 0, offset).length;
    offset += localHead(entry, 0).length + entry.size;
  }
  return offset + central + closing(entries.length, central, offset).length;
}

/** Exactly `size` bytes, also when a file has changed since it was listed. */
async function* exactly({ size, chunks }: ZipEntry): AsyncGenerator<Uint8Array> {
  let left = size;
  if (left > 0) {
    for await (const chunk of chunks()) {
      const piece = chunk.subarray(0, left);
      left -= piece.length;
      yield piece;
      if (left === 0) return;
    }
  }
  for (; left > 0; left -= Math.min(left, 65_536)) yield new Uint8Array(Math.min(left, 65_536));
}

/**
 * Each entry is read twice, once for its checksum: readers that go through an archive from its beginning refuse one whose
 * checksums follow the data.
 */
export async function* zipStream(entries: readonly ZipEntry[]): AsyncGenerator<Uint8Array> {
  const central: Uint8Array[] = [];
  let offset = 0;
  for (const entry of entries) {
    let crc = 0;
    for await (const chunk of exactly(entry)) crc = crc32(chunk, crc);
    const head = localHead(entry, crc);
    central.push(centralHead(entry, crc, offset));
    offset += head.length + entry.size;
    yield head;
    yield* exactly(entry);
  }
  let size = 0;
  for (const head of central) {
    size += head.length;
    yield head;
  }
  yield closing(central.length, size, offset);
}
