import { crc32 } from '../foundation/crc32';

/** The pointer to the entries about the place, in the list of entries of a picture. */
const GPS_POINTER = 0x8825;
const ENTRY_BYTES = 12;
const MOST_ENTRIES = 1000;
/** Bytes of one value, by its kind. */
const valueBytes = [0, 1, 1, 2, 4, 8, 1, 1, 2, 4, 8, 4, 8];

const latin1 = new TextDecoder('latin1');
const intel = [0x49, 0x49, 0x2a, 0];
const motorola = [0x4d, 0x4d, 0, 0x2a];
const exifMark = [0x45, 0x78, 0x69, 0x66, 0, 0];
const pngHead = [0x89, 0x50, 0x4e, 0x47];
const pngMark = [0x65, 0x58, 0x49, 0x66];
const webpMark = [0x45, 0x58, 0x49, 0x46];
/** As phones write the place of a video: "+52.3702+004.8952/". */
const coordinates =
  /[+-]\d{2}(?:\d{2}){0,2}(?:\.\d+)?[+-]\d{3}(?:\d{2}){0,2}(?:\.\d+)?(?:[+-]\d+(?:\.\d+)?)?(?:CRS\w*)?\//g;
/** Editors describe pictures in XML. */
const described = /GPS(?:Latitude|Longitude|Altitude|Dest\w+)(?:Ref)?(?:\s*=\s*(["'])(.*?)\1|>([^<]*)<)/gs;

/** Blanks what a picture tells about where it was taken, and leaves the rest as it is. Answers whether it told anything. */
export function blankPlace(picture: Uint8Array): boolean {
  const marked = [exifMark, pngMark].flatMap((mark) => afterMarks(picture, mark));
  const tables = [0, ...marked, ...afterMarks(picture, webpMark).map((at) => at + 4)]; // its length comes first
  const isTold = tables.map((start) => blankTable(picture, start)).includes(true);
  if (!blankTexts(picture) && !isTold) return false;
  if (isAt(picture, 0, pngHead)) sumUpChunks(picture);
  return true;
}

/** Some readers refuse a PNG whose checksums are those of what was in it before. */
function sumUpChunks(png: Uint8Array): void {
  const data = new DataView(png.buffer, png.byteOffset, png.byteLength);
  for (let at = 8; at + 12 <= png.length; ) {
    const end = at + 8 + data.getUint32(at);
    if (end + 4 > png.length) return; // cut off
    data.setUint32(end, crc32(png.subarray(at + 4, end)));
    at = end + 4;
  }
}

/** The same for a video: only what describes it is looked at. */
export function blankPlaceOfVideo(video: Uint8Array): boolean {
  let isTold = false;
  for (const body of descriptionsIn(video)) {
    for (const at of afterMarks(body, lociMark)) {
      const end = at - 8 + new DataView(body.buffer, body.byteOffset + at - 8).getUint32(0);
      body.fill(0, at + LOCI_HEAD_BYTES, Math.min(end, body.length));
      isTold = true;
    }
    isTold = blankTexts(body) || isTold;
  }
  return isTold;
}

const describing = new Set(['moov', 'meta', 'uuid', 'udta']);
const lociMark = [0x6c, 0x6f, 0x63, 0x69];
/** Its version and its language. */
const LOCI_HEAD_BYTES = 6;

export const BOX_HEAD_BYTES = 16;

/** A video is a row of boxes, and this is what the head of one says. `rest`: from there to the end of the video. */
export function boxOf(head: Uint8Array, rest: number): { length: number; describes: boolean } {
  const data = new DataView(head.buffer, head.byteOffset, BOX_HEAD_BYTES);
  const short = data.getUint32(0);
  const length = short === 1 ? Number(data.getBigUint64(8)) : short || rest;
  return { length, describes: describing.has(latin1.decode(head.subarray(4, 8))) };
}

function* descriptionsIn(video: Uint8Array): Generator<Uint8Array> {
  for (let at = 0; at + BOX_HEAD_BYTES <= video.length; ) {
    const { describes, length } = boxOf(video.subarray(at), video.length - at);
    if (length < 8) return; // no such file
    if (describes) yield video.subarray(at + 8, at + length);
    at += length;
  }
}

const isAt = (file: Uint8Array, place: number, bytes: readonly number[]): boolean =>
  bytes.every((byte, index) => file[place + index] === byte);

function afterMarks(file: Uint8Array, mark: readonly number[]): number[] {
  const places: number[] = [];
  for (let at = file.indexOf(mark[0]!); at >= 0; at = file.indexOf(mark[0]!, at + 1))
    if (isAt(file, at, mark)) places.push(at + mark.length);
  return places;
}

function blankTable(file: Uint8Array, start: number): boolean {
  if (!isAt(file, start, intel) && !isAt(file, start, motorola)) return false;
  const data = new DataView(file.buffer, file.byteOffset + start, file.byteLength - start);
  const isLittle = file[start] === intel[0];
  try {
    let isTold = false;
    for (const entry of entriesAt(data, data.getUint32(4, isLittle), isLittle)) {
      if (data.getUint16(entry, isLittle) !== GPS_POINTER) continue;
      const list = data.getUint32(entry + 8, isLittle);
      for (const place of entriesAt(data, list, isLittle)) isTold = blankEntry(data, place, isLittle) || isTold;
    }
    return isTold;
  } catch {
    return false; // cut off, or no such table
  }
}

function entriesAt(data: DataView, list: number, isLittle: boolean): number[] {
  const count = Math.min(data.getUint16(list, isLittle), MOST_ENTRIES);
  return Array.from({ length: count }, (_, index) => list + 2 + index * ENTRY_BYTES);
}

/** Longer values lie elsewhere. */
function blankEntry(data: DataView, entry: number, isLittle: boolean): boolean {
  const length = (valueBytes[data.getUint16(entry + 2, isLittle)] ?? 0) * data.getUint32(entry + 4, isLittle);
  const at = length > 4 ? data.getUint32(entry + 8, isLittle) : entry + 8;
  new Uint8Array(data.buffer, data.byteOffset + at, length).fill(0);
  return length > 0;
}

function blankTexts(file: Uint8Array): boolean {
  const text = latin1.decode(file);
  let isTold = false;
  const blank = (from: number, length: number): void => {
    file.fill(0x20, from, from + length);
    isTold = true;
  };
  for (const { 0: all, 2: quoted, 3: written, index } of text.matchAll(described)) {
    const value = quoted ?? written ?? '';
    blank(index + all.length - 1 - value.length, value.length);
  }
  for (const { 0: all, index } of text.matchAll(coordinates)) blank(index, all.length);
  return isTold;
}
