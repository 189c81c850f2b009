import { phone } from '../../platform/phone';
import { LIMITS, type Raster } from './raster';

type Paint = (samples: Uint8Array, at: number, pixels: Uint8Array, to: number) => void;

interface Header {
  width: number;
  height: number;
  depth: number;
  colorType: number;
  interlace: number;
}

interface Chunks {
  header: Header;
  palette: Uint8Array;
  transparency: Uint8Array;
  data: Uint8Array;
}

const PALETTE = 3;
const colorTypes: Record<number, { channels: number; depths: readonly number[] }> = {
  0: { channels: 1, depths: [8, 16] }, // grey
  2: { channels: 3, depths: [8, 16] }, // red, green, blue
  [PALETTE]: { channels: 1, depths: [1, 2, 4, 8] },
  4: { channels: 2, depths: [8, 16] }, // grey and alpha
  6: { channels: 4, depths: [8, 16] },
};

const FIRST_CHUNK = 8;
const nothing = new Uint8Array();

export const isPng = (bytes: Uint8Array): boolean =>
  bytes[0] === 0x89 && bytes[1] === 0x50 && bytes[2] === 0x4e && bytes[3] === 0x47;

export function decodePng(bytes: Uint8Array): Raster {
  if (!isPng(bytes)) throw new Error('not a PNG');
  const chunks = readChunks(bytes);
  const { colorType, depth, height, interlace, width } = chunks.header;
  if (!width || !height) throw new Error('PNG without IHDR');
  if (interlace !== 0) throw new Error('interlaced PNG is not supported');
  const type = colorTypes[colorType];
  if (!type) throw new Error(`unknown PNG colour type ${colorType}`);
  if (!type.depths.includes(depth)) throw new Error(`unsupported PNG bit depth ${depth}`);

  const bitsPerPixel = type.channels * depth;
  const rowBytes = Math.ceil((width * bitsPerPixel) / 8);
  const packedBytes = (rowBytes + 1) * height;
  refuseHuge(width * height, packedBytes);
  const packed = phone.images.inflate(chunks.data, packedBytes);

  const unit = Math.max(1, bitsPerPixel >> 3);
  const pixels = new Uint8Array(width * height * 4);
  const paint = painter(chunks, colorType);
  const samples = new Uint8Array(width * type.channels);
  let above = new Uint8Array(rowBytes);
  let row = new Uint8Array(rowBytes);
  for (let y = 0; y < height; y += 1) {
    unfilter(packed, y * (rowBytes + 1), row, above, unit);
    readSamples(row, depth, samples);
    for (let x = 0; x < width; x += 1) paint(samples, x * type.channels, pixels, (y * width + x) * 4);
    [above, row] = [row, above];
  }
  return { width, height, pixels, orientation: 1 };
}

function refuseHuge(pixels: number, packedBytes: number): void {
  const { megabytes, megapixels } = LIMITS;
  if (pixels > megapixels * 1e6 || pixels * 4 + packedBytes > megabytes * 1024 * 1024)
    throw new Error('the picture is too large');
}

function readChunks(bytes: Uint8Array): Chunks {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const chunks: Chunks = {
    header: { width: 0, height: 0, depth: 0, colorType: 0, interlace: 0 },
    palette: nothing,
    transparency: nothing,
    data: nothing,
  };
  const data: Uint8Array[] = [];
  for (let at = FIRST_CHUNK; at + 8 <= bytes.length; ) {
    const length = view.getUint32(at);
    const type = String.fromCharCode(...bytes.subarray(at + 4, at + 8));
    const content = bytes.subarray(at + 8, at + 8 + length);
    if (type === 'IHDR') chunks.header = readHeader(content);
    if (type === 'PLTE') chunks.palette = content;
    if (type === 'tRNS') chunks.transparency = content;
    if (type === 'IDAT') data.push(content);
    if (type === 'IEND') break;
    at += 12 + length;
  }
  chunks.data = joined(data);
  return chunks;
}

/** What a short one lacks is 0. */
function readHeader(content: Uint8Array): Header {
  const whole = new Uint8Array(13);
  whole.set(content.subarray(0, 13));
  const view = new DataView(whole.buffer);
  return {
    width: view.getUint32(0),
    height: view.getUint32(4),
    depth: whole[8]!,
    colorType: whole[9]!,
    interlace: whole[12]!,
  };
}

function joined(parts: readonly Uint8Array[]): Uint8Array {
  const whole = new Uint8Array(parts.reduce((length, part) => length + part.length, 0));
  let at = 0;
  for (const part of parts) {
    whole.set(part, at);
    at += part.length;
  }
  return whole;
}

/** Each row is stored as its difference from what lies to its left and above. */
function unfilter(packed: Uint8Array, at: number, row: Uint8Array, above: Uint8Array, unit: number): void {
  const filter = packed[at];
  if (filter === undefined || filter > 4) throw new Error(`bad PNG filter ${filter}`);
  for (let index = 0; index < row.length; index += 1) {
    const byte = packed[at + 1 + index];
    const left = index >= unit ? row[index - unit]! : 0;
    const up = above[index]!;
    const corner = index >= unit ? above[index - unit]! : 0;
    row[index] = byte === undefined ? 0 : byte + prediction(filter, left, up, corner);
  }
}

function prediction(filter: number, left: number, up: number, corner: number): number {
  if (filter === 0) return 0;
  if (filter === 1) return left;
  if (filter === 2) return up;
  if (filter === 3) return (left + up) >> 1;
  const guess = left + up - corner;
  const [toLeft, toUp, toCorner] = [Math.abs(guess - left), Math.abs(guess - up), Math.abs(guess - corner)];
  if (toLeft <= toUp && toLeft <= toCorner) return left;
  return toUp <= toCorner ? up : corner;
}

/** Of 16 bits the first 8 are enough. */
function readSamples(row: Uint8Array, depth: number, samples: Uint8Array): void {
  if (depth >= 8) {
    const step = depth / 8;
    for (let index = 0; index < samples.length; index += 1) samples[index] = row[index * step]!;
    return;
  }
  const mask = (1 << depth) - 1;
  for (let index = 0; index < samples.length; index += 1) {
    const bit = index * depth;
    samples[index] = (row[bit >> 3]! >> (8 - depth - (bit & 7))) & mask;
  }
}

function painter({ palette, transparency }: Chunks, colorType: number): Paint {
  const put = (pixels: Uint8Array, to: number, red: number, green: number, blue: number, alpha: number): void => {
    pixels[to] = red;
    pixels[to + 1] = green;
    pixels[to + 2] = blue;
    pixels[to + 3] = alpha;
  };
  const isGrey = colorType === 0 || colorType === 4;
  const hasAlpha = colorType === 4 || colorType === 6;
  if (colorType === PALETTE)
    return (samples, at, pixels, to) => {
      const index = samples[at]!;
      const color = index * 3 + 2 < palette.length ? index * 3 : palette.length; // past the end: black
      put(
        pixels,
        to,
        palette[color] ?? 0,
        palette[color + 1] ?? 0,
        palette[color + 2] ?? 0,
        transparency[index] ?? 255,
      );
    };
  if (isGrey)
    return (samples, at, pixels, to) => {
      const grey = samples[at]!;
      put(pixels, to, grey, grey, grey, hasAlpha ? samples[at + 1]! : 255);
    };
  return (samples, at, pixels, to) =>
    put(pixels, to, samples[at]!, samples[at + 1]!, samples[at + 2]!, hasAlpha ? samples[at + 3]! : 255);
}
