import { crc32 } from 'node:zlib';
import { expect, test } from 'vitest';
import { blankPlace, blankPlaceOfVideo } from './placeInFiles';

const bytes = (...parts: (string | number[])[]): number[] =>
  parts.flatMap((part) => (typeof part === 'string' ? Array.from(part, (letter) => letter.charCodeAt(0)) : part));
const four = (value: number, isLittle: boolean): number[] => {
  const written = [24, 16, 8, 0].map((shift) => (value >> shift) & 0xff);
  return isLittle ? written.reverse() : written;
};
const two = (value: number, isLittle: boolean): number[] =>
  isLittle ? [value & 0xff, value >> 8] : [value >> 8, value & 0xff];

/** A camera's table: its maker, and a latitude of 52 degrees. */
function table(isLittle: boolean): number[] {
  const entry = (tag: number, kind: number, count: number, value: number): number[] => [
    ...[tag, kind].flatMap((one) => two(one, isLittle)),
    ...[count, value].flatMap((one) => four(one, isLittle)),
  ];
  return [
    ...bytes(isLittle ? 'II' : 'MM'),
    ...two(42, isLittle),
    ...four(8, isLittle),
    ...two(2, isLittle),
    ...entry(0x10f, 2, 6, 56),
    ...entry(0x8825, 4, 1, 38),
    ...four(0, isLittle),
    ...two(1, isLittle),
    ...entry(2, 5, 1, 62),
    ...four(0, isLittle),
    ...bytes('Maker', [0]),
    ...four(52, isLittle),
    ...four(1, isLittle),
  ];
}
const place = (isLittle: boolean): number[] => [...four(52, isLittle), ...four(1, isLittle)];
const nothing = Array.from({ length: 8 }, () => 0);

test.each<[string, number[], number[], number[]]>([
  ['a JPEG', bytes([0xff, 0xd8, 0xff, 0xe1, 0, 90], 'Exif', [0, 0]), table(false), place(false)],
  ['a HEIC', bytes([0, 0, 0, 24], 'ftypheic', 'anything', 'Exif', [0, 0]), table(true), place(true)],
  ['a PNG', bytes([0x89], 'PNG', [0, 0, 0, 90], 'eXIf'), table(false), place(false)],
  ['a WebP', bytes('RIFF', [99, 0, 0, 0], 'WEBPEXIF', [90, 0, 0, 0]), table(true), place(true)],
  ['a TIFF', [], table(true), place(true)],
])('%s says nothing about its place afterwards, and all the rest', (_, head, camera, told) => {
  const picture = Uint8Array.from([...head, ...camera, ...bytes('pixels')]);
  expect(blankPlace(picture)).toBe(true);
  const kept = camera.slice(0, -told.length);
  expect([...picture]).toEqual([...head, ...kept, ...nothing, ...bytes('pixels')]);
});

test('a PNG that has lost its place still has the checksums that strict readers ask for', () => {
  const camera = table(false);
  const head = bytes([0x89], 'PNG', [13, 10, 26, 10], four(camera.length, false));
  const picture = Uint8Array.from([...head, ...bytes('eXIf'), ...camera, ...four(0, false)]);
  expect(blankPlace(picture)).toBe(true);
  expect(new DataView(picture.buffer).getUint32(picture.length - 4)).toBe(crc32(picture.subarray(head.length, -4)));
});

test('what an editor has written about the place goes too', () => {
  const text = `<x exif:GPSLatitude="52,22.2N" a="b"><exif:GPSLongitude>4,53.7E</exif:GPSLongitude></x>`;
  const picture = Uint8Array.from(bytes(text));
  expect(blankPlace(picture)).toBe(true);
  expect(String.fromCharCode(...picture)).toBe(
    `<x exif:GPSLatitude="        " a="b"><exif:GPSLongitude>       </exif:GPSLongitude></x>`,
  );
  expect(blankPlace(Uint8Array.from(bytes('a picture of nowhere')))).toBe(false);
});

test('a video loses the place in its description, and no frame', () => {
  const box = (type: string, ...body: (string | number[])[]): number[] => {
    const content = bytes(...body);
    return [...four(content.length + 8, false), ...bytes(type), ...content];
  };
  const told = '+52.3702+004.8952+001.000/';
  const frames = box('mdat', told);
  const loci = (content: number[]): number[] => box('loci', [0, 0, 0, 0, 0x15, 0xc7], content);
  const video = (text: string, named: number[]): number[] => [...frames, ...box('moov', 'xyz', text, loci(named))];
  const film = Uint8Array.from(video(told, bytes('Dam', [0, 0, 0, 4, 0xe5, 0])));
  expect(blankPlaceOfVideo(film)).toBe(true);
  expect([...film]).toEqual(
    video(
      ' '.repeat(told.length),
      Array.from({ length: 9 }, () => 0),
    ),
  );
});
