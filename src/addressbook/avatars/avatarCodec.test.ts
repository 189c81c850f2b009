/*
 * Checks the path from PNG or JPEG bytes to the small square avatar, and the steps on it: reading
 * pixels, finding the orientation, turning upright, cropping and scaling. The PNG and EXIF inputs
 * are put together byte by byte by png() and exif(), so that each test can hold exactly the odd
 * value it is about. raster() makes plain pixels for the steps that need no file. usePhone has to
 * run before the tests, because the codec takes its crypto and image functions from the phone.
 */
import { deflateSync } from 'node:zlib';
import { encode } from 'jpeg-js';
import { expect, test } from 'vitest';
import { cryptoPrimitives } from '../../../phone/run/crypto';
import { pictureCodecs } from '../../../phone/run/pictureCodecs';
import { type Phone, usePhone } from '../../platform/phone';
import { cropScale, decodeJpeg, encodeAvatarBase64, orient } from './avatarCodec';
import { exifOrientation } from './exif';
import { decodePng } from './png';
import type { Raster } from './raster';

usePhone({ crypto: cryptoPrimitives, images: pictureCodecs } as unknown as Phone);

/**
 * Four bytes, highest first: 9000 becomes 0, 0, 35, 40. The unsigned shift keeps sizes above 2^31
 * from turning negative.
 */
const uint32 = (value: number): number[] => [value >>> 24, (value >>> 16) & 255, (value >>> 8) & 255, value & 255];
/**
 * The length counts the data alone, not the type. The four zeros stand where the checksum belongs,
 * so these pictures can be read only by a decoder that doesn't verify it.
 */
const chunk = (type: string, data: ArrayLike<number>): number[] => [
  ...uint32(data.length),
  ...Buffer.from(type),
  ...Array.from(data),
  0,
  0,
  0,
  0,
];

const PNG = [0x89, 0x50, 0x4e, 0x47, 13, 10, 26, 10];

interface Drawing {
  width: number;
  height: number;
  depth?: number;
  type?: number;
  interlace?: number;
  /** Each with its filter before it. */
  rows: number[];
  palette?: number[];
  /**
   * One opacity for each palette colour, from the first on; colours past its end are opaque.
   */
  transparency?: number[];
}

/** Written out by hand: no encoder makes what a broken or a hostile file holds. */
function png({ width, height, depth = 8, type = 6, interlace = 0, rows, palette, transparency }: Drawing): Uint8Array {
  return Uint8Array.from([
    ...PNG,
    ...chunk('IHDR', [...uint32(width), ...uint32(height), depth, type, 0, 0, interlace]),
    ...(palette ? chunk('PLTE', palette) : []),
    ...(transparency ? chunk('tRNS', transparency) : []),
    ...chunk('IDAT', deflateSync(Uint8Array.from(rows))),
    ...chunk('IEND', []),
  ]);
}

/**
 * The zero-filled array only supplies the count. With a width of 400, pixel 401 is x 1, y 1, and
 * its four bytes begin at 1604.
 */
const raster = (width: number, height: number, color: (x: number, y: number) => number[]): Raster => ({
  width,
  height,
  pixels: Uint8Array.from({ length: width * height }).reduce<Uint8Array>(
    (pixels, _, at) => {
      pixels.set(color(at % width, Math.floor(at / width)), at * 4);
      return pixels;
    },
    new Uint8Array(width * height * 4),
  ),
  orientation: 1,
});
const base64 = (bytes: Uint8Array): string => Buffer.from(bytes).toString('base64');
const reds = (pixels: Uint8Array): number[] => Array.from(pixels).filter((_, at) => at % 4 === 0);

// In the filter case each row is a filter and one byte. Filter 1 adds the left neighbour, which is
// missing, so 5 stays 5; filter 2 adds the 5 above and gives 10; filter 3 adds half of that 10 and
// gives 10; filter 4 picks the 10 above and gives 15. In the palette case the bits name colours 0
// to 3, and colour 3, which the palette lacks, is read as opaque black.
test.each<[string, Drawing, number[]]>([
  [
    'every filter',
    { width: 1, height: 5, type: 0, rows: [0, 10, 1, 5, 2, 5, 3, 5, 4, 5] },
    [10, 5, 10, 10, 15].flatMap((grey) => [grey, grey, grey, 255]),
  ],
  ['the first of 16 bits', { width: 1, height: 1, type: 2, depth: 16, rows: [0, 1, 99, 2, 99, 3, 99] }, [1, 2, 3, 255]],
  ['grey and alpha', { width: 1, height: 1, type: 4, rows: [0, 7, 9] }, [7, 7, 7, 9]],
  [
    'a palette of 2 bits, half of it transparent, and a colour that it lacks',
    {
      width: 4,
      height: 1,
      type: 3,
      depth: 2,
      rows: [0, 0b00_01_10_11],
      palette: [1, 2, 3, 4, 5, 6, 7, 8, 9],
      transparency: [0, 128],
    },
    [1, 2, 3, 0, 4, 5, 6, 128, 7, 8, 9, 255, 0, 0, 0, 255],
  ],
])('a PNG is read with %s', (_, drawing, pixels) => {
  expect([...decodePng(png(drawing)).pixels]).toEqual(pixels);
});

// Both oversized pictures hold a single byte of data, so it is the declared size that has to be
// refused. The first has more pixels than a number can count exactly; the second has 67.5 million,
// which is no problem to count but still too many.
test.each<[string, string]>([
  ['empty image', ''],
  ['unsupported image format (JPEG or PNG only)', base64(Buffer.from('GIF89a, and more'))],
  ['PNG without IHDR', base64(png({ width: 0, height: 1, rows: [0] }))],
  ['interlaced PNG is not supported', base64(png({ width: 1, height: 1, interlace: 1, rows: [0] }))],
  ['unknown PNG colour type 5', base64(png({ width: 1, height: 1, type: 5, rows: [0] }))],
  ['unsupported PNG bit depth 4', base64(png({ width: 1, height: 1, type: 0, depth: 4, rows: [0] }))],
  ['bad PNG filter 9', base64(png({ width: 1, height: 1, rows: [9, 0, 0, 0, 0] }))],
  ['the picture is too large', base64(png({ width: 4_000_000_000, height: 4_000_000_000, rows: [0] }))],
  ['the picture is too large', base64(png({ width: 9000, height: 7500, rows: [0] }))],
])('"%s" is said of what is no picture for a contact', (message, picture) => {
  expect(() => encodeAvatarBase64(picture)).toThrow(message);
});

test('a few bytes that stand for gigabytes are opened only as far as the picture reaches', () => {
  // The picture needs two bytes, a filter and a grey; the other 2,999,998 must neither fail the
  // decoding nor alter the pixel.
  const bomb = png({ width: 1, height: 1, type: 0, rows: Array.from({ length: 3_000_000 }, () => 0) });
  expect([...decodePng(bomb).pixels]).toEqual([0, 0, 0, 255]);
});

/**
 * Builds a small EXIF block with two entries. The 0 ahead of the order mark shifts everything by
 * one byte, so the offset 8 holds only if it is counted from the mark.
 */
const exif = (order: 'II' | 'MM', orientation: number): Uint8Array => {
  const [short, long] = [2, 4];
  const maker = [271, 2, 0, 0];
  // A short value sits in the first two of its four bytes. For MM it is therefore multiplied by
  // 65,536, so that 8 is written as 0, 8, 0, 0; for II, 6 comes out as 6, 0, 0, 0 by itself.
  const turned = [274, 3, 1, orientation * (order === 'MM' ? 65_536 : 1)];
  const entries = [maker, turned].flatMap((entry) => entry.map((value, at) => [at < 2 ? short : long, value]));
  const numbers = [[short, 42], [long, 8], [short, 2], ...entries];
  const bytes = numbers.flatMap(([length, value]) => {
    // A short keeps the last two of the four bytes; II then needs them lowest first.
    const big = uint32(value!).slice(4 - length!);
    return order === 'MM' ? big : big.reverse();
  });
  return Uint8Array.from([0, ...Buffer.from(order), ...bytes]);
};

// 0 and 9 lie outside the range of 1 to 8 and fall back to 1, upright.
test.each([
  ['II', 6, 6],
  ['MM', 8, 8],
  ['MM', 0, 1],
  ['II', 9, 1],
] as const)('a camera that writes %s %i means %i', (order, written, meant) => {
  expect(exifOrientation(exif(order, written))).toBe(meant);
});

test('a photo that was taken sideways stands upright, cut to its middle', () => {
  // Left half red, right half blue. Orientation 6 turns the left side to the top, so the upright
  // photo is red above row 200 and blue below. The crop takes rows 50 to 350, which puts the
  // border at the middle of the avatar.
  const sideways = raster(400, 300, (x) => (x < 200 ? [255, 0, 0, 255] : [0, 0, 255, 255]));
  const jpeg = encode({ ...sideways, data: sideways.pixels, exifBuffer: exif('II', 6) } as never, 90).data;
  expect(orient(decodeJpeg(jpeg))).toMatchObject({ width: 300, height: 400, orientation: 1 });
  const avatar = decodeJpeg(Buffer.from(encodeAvatarBase64(base64(jpeg)), 'base64'));
  expect([avatar.width, avatar.height]).toEqual([96, 96]);
  const [red, , blue] = avatar.pixels.subarray((10 * 96 + 48) * 4);
  const [redBelow, , blueBelow] = avatar.pixels.subarray((85 * 96 + 48) * 4);
  // Rows 10 and 85 lie well away from the border; the margins allow for what JPEG loses.
  expect([red! > 240, blue! < 15, redBelow! < 15, blueBelow! > 240]).toEqual([true, true, true, true]);
});

test.each([
  [2, [2, 1, 4, 3, 6, 5]],
  [3, [6, 5, 4, 3, 2, 1]],
  [4, [5, 6, 3, 4, 1, 2]],
  [5, [1, 3, 5, 2, 4, 6]],
  [6, [5, 3, 1, 6, 4, 2]],
  [7, [6, 4, 2, 5, 3, 1]],
  [8, [2, 4, 6, 1, 3, 5]],
])('orientation %i is turned upright', (orientation, expected) => {
  // The red of each pixel is its number in reading order, 1 to 6, so the expected lists show
  // directly where each one went.
  const photo = { ...raster(2, 3, (x, y) => [y * 2 + x + 1, 0, 0, 255]), orientation };
  expect(reds(orient(photo).pixels)).toEqual(expected);
});

test('the crop may begin at half a pixel, and lays what is transparent over white', () => {
  // The crop covers half of column 1, all of column 2 and half of column 3: (25 + 100 + 75) / 2 =
  // 100.
  const columns = raster(5, 2, (x) => [x * 50, 0, 0, 255]); // 1.5 to 3.5
  expect(reds(cropScale(columns, 1))).toEqual([100]);
  expect([...cropScale({ ...raster(1, 1, () => [0, 0, 0, 128]) }, 2)].slice(0, 4)).toEqual([127, 127, 127, 255]);
  expect(
    reds(
      cropScale(
        raster(3, 3, () => [0, 0, 0, 0]),
        2,
      ),
    ),
  ).toEqual([255, 255, 255, 255]);
  // At equal size each sample falls exactly on a pixel, so the picture must come out unchanged.
  const exact = raster(4, 4, (x, y) => [x * 16 + y, 1, 2, 255]);
  expect([...cropScale(exact, 4)]).toEqual([...exact.pixels]);
});
