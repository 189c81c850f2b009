/*
 * Turns a photo in base64 into a small square JPEG in base64. The bytes are recognised by how they
 * begin and decoded to a Raster of four bytes a pixel; orient() then sets it upright, and
 * cropScale() cuts out the middle and scales it. JPEG coding and base64 come from the phone, so
 * usePhone must have been called first. Input that is empty or neither JPEG nor PNG throws.
 */
import { phone } from '../../platform/phone';
import { exifOrientation } from './exif';
import { decodePng, isPng } from './png';
import { LIMITS, type Raster } from './raster';

export const AVATAR_PIXELS = 96;
export const AVATAR_JPEG_QUALITY = 70;

/** Any photo, as JPEG or PNG in base64, becomes a small upright square: a JPEG in base64. */
export function encodeAvatarBase64(base64: string, size = AVATAR_PIXELS, quality = AVATAR_JPEG_QUALITY): string {
  const bytes = phone.crypto.fromBase64(base64 || '');
  if (bytes.length === 0) throw new Error('empty image');
  // Turned before it is cropped, because cropScale pays no heed to the orientation.
  const raster = orient(decode(bytes));
  if (!raster.width || !raster.height) throw new Error('empty image');
  const square = { width: size, height: size };
  return phone.crypto.toBase64(phone.images.encodeJpeg(cropScale(raster, size), square, quality));
}

function decode(bytes: Uint8Array): Raster {
  // A JPEG begins with the bytes ff d8, whatever its name or declared type may say.
  if (bytes.length > 3 && bytes[0] === 0xff && bytes[1] === 0xd8) return decodeJpeg(bytes);
  if (bytes.length > 8 && isPng(bytes)) return decodePng(bytes);
  throw new Error('unsupported image format (JPEG or PNG only)');
}

export function decodeJpeg(bytes: Uint8Array): Raster {
  // The limits go to the decoder along with the bytes, and the orientation is read from the EXIF
  // part that it hands back.
  const { exif, height, pixels, width } = phone.images.decodeJpeg(bytes, LIMITS);
  return { width, height, pixels, orientation: exifOrientation(exif) };
}

/** Where a pixel goes, by orientation; from 5 on, width and height change places. */
const turns: Record<number, (x: number, y: number, width: number, height: number) => [x: number, y: number]> = {
  2: (x, y, width) => [width - 1 - x, y],
  3: (x, y, width, height) => [width - 1 - x, height - 1 - y],
  4: (x, y, _width, height) => [x, height - 1 - y],
  5: (x, y) => [y, x],
  // In a picture 2 wide and 3 high, the lower left pixel (0, 2) goes to (0, 0), the upper left
  // corner.
  6: (x, y, _width, height) => [height - 1 - y, x],
  7: (x, y, width, height) => [height - 1 - y, width - 1 - x],
  8: (x, y, width) => [y, width - 1 - x],
};

export function orient(raster: Raster): Raster {
  const { height, orientation, width } = raster;
  const turn = turns[orientation];
  // Orientation 1 and unknown ones have no entry. The same raster is then returned, not a copy.
  if (!turn) return raster;
  const newWidth = orientation < 5 ? width : height;
  const from = pixelsOf(raster.pixels);
  const to = new Uint32Array(width * height);
  for (let y = 0; y < height; y += 1)
    for (let x = 0; x < width; x += 1) {
      const [newX, newY] = turn(x, y, width, height);
      // Moves all four channels as one number. Reading and writing use the same byte order, so the
      // channels keep their places.
      to[newY * newWidth + newX] = from[y * width + x]!;
    }
  return {
    width: newWidth,
    height: orientation < 5 ? height : width,
    pixels: new Uint8Array(to.buffer),
    orientation: 1,
  };
}

/** One number a pixel. Numbers of four bytes have to begin at a fourth byte. */
function pixelsOf(bytes: Uint8Array): Uint32Array {
  // A view that begins elsewhere would make Uint32Array throw; slice() copies it into a buffer of
  // its own that begins at 0.
  const aligned = bytes.byteOffset % 4 === 0 ? bytes : bytes.slice();
  return new Uint32Array(aligned.buffer, aligned.byteOffset, aligned.length >> 2);
}

/** The middle of the picture as an opaque square: what is transparent becomes white. */
export function cropScale(raster: Raster, size: number): Uint8Array {
  const side = Math.min(raster.width, raster.height);
  // Equal sizes go to blend, which then hits each pixel exactly and changes nothing in an opaque
  // picture.
  const sample = side > size ? average : blend;
  const square: Square = {
    left: (raster.width - side) / 2, // perhaps half a pixel
    top: (raster.height - side) / 2,
    scale: side / size,
  };
  const pixels = new Uint8Array(size * size * 4);
  for (let y = 0; y < size; y += 1)
    for (let x = 0; x < size; x += 1) {
      const color = sample(raster, square, x, y);
      const to = (y * size + x) * 4;
      // Rounds to the nearest whole number; storing the fraction directly would cut it off.
      for (let channel = 0; channel < 3; channel += 1) pixels[to + channel] = Math.floor(color[channel]! + 0.5);
      pixels[to + 3] = 255;
    }
  return pixels;
}

interface Square {
  left: number;
  top: number;
  /** Pixels of the picture for one of the result. */
  scale: number;
}
type Color = [red: number, green: number, blue: number];

/** Adds a pixel, laid over white. */
function add(sum: Color, { pixels, width }: Raster, x: number, y: number, weight: number): void {
  const at = (y * width + x) * 4;
  const opacity = pixels[at + 3]! / 255;
  const white = 255 * (1 - opacity);
  sum[0] += (pixels[at]! * opacity + white) * weight;
  sum[1] += (pixels[at + 1]! * opacity + white) * weight;
  sum[2] += (pixels[at + 2]! * opacity + white) * weight;
}

/** Shrinking: all that lies under the new pixel counts, by as much of it as lies there. */
function average(raster: Raster, { left, scale, top }: Square, x: number, y: number): Color {
  // From 300 pixels to 96 the scale is 3.125: with no offset, the first new pixel covers columns
  // 0, 1 and 2 whole and an eighth of column 3.
  const [fromX, fromY] = [left + x * scale, top + y * scale];
  const [toX, toY] = [fromX + scale, fromY + scale];
  const sum: Color = [0, 0, 0];
  let weights = 0;
  for (let row = Math.floor(fromY); row < Math.min(raster.height, toY); row += 1) {
    const down = Math.min(row + 1, toY) - Math.max(row, fromY);
    for (let column = Math.floor(fromX); column < Math.min(raster.width, toX); column += 1) {
      const weight = down * (Math.min(column + 1, toX) - Math.max(column, fromX));
      // Rounding can leave a sliver of no width at the edge, which must not count.
      if (weight <= 0) continue;
      add(sum, raster, column, row, weight);
      weights += weight;
    }
  }
  // Dividing by the weights really met keeps the brightness right where the picture's edge cuts
  // the area short.
  return weights > 0 ? [sum[0] / weights, sum[1] / weights, sum[2] / weights] : [255, 255, 255];
}

/** Enlarging: between the four pixels around. */
function blend(raster: Raster, { left, scale, top }: Square, x: number, y: number): Color {
  const place = (offset: number, index: number, length: number): [number, number, number] => {
    // The halves compare pixel centres rather than corners. From 2 pixels to 4, index 1 gives 1.5
    // * 0.5 - 0.5 = 0.25, a quarter of the way from pixel 0 to pixel 1. Index 0 would give -0.25
    // and is held at 0.
    const exact = Math.min(length - 1, Math.max(0, offset + (index + 0.5) * scale - 0.5));
    const first = Math.floor(exact);
    return [first, Math.min(length - 1, first + 1), exact - first];
  };
  const [x0, x1, right] = place(left, x, raster.width);
  const [y0, y1, down] = place(top, y, raster.height);
  const sum: Color = [0, 0, 0];
  // The four weights add up to 1, so no division follows. At the far edge both neighbours are the
  // same pixel, and its shares still make up the whole.
  add(sum, raster, x0, y0, (1 - right) * (1 - down));
  add(sum, raster, x1, y0, right * (1 - down));
  add(sum, raster, x0, y1, (1 - right) * down);
  add(sum, raster, x1, y1, right * down);
  return sum;
}
