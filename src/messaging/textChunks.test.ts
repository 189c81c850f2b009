import { describe, expect, test } from 'vitest';
import {
  chunkTextForSend,
  encodeChunkMarker,
  parseChunkMarker,
  splitHtmlByBytes,
  splitTextByBytes,
  utf8ByteLength,
} from './textChunks';

const EMOJI = '\u{1f468}\u{1f3fd}';
const COMBINED = 'e\u0301';
const bytes = (pieces: string[]): number[] => pieces.map(utf8ByteLength);

test.each([
  ['a', 1],
  ['é', 2],
  ['€', 3],
  ['😀', 4],
  ['\ud83d', 3],
])('%j counts as %i bytes', (text, length) => expect(utf8ByteLength(text)).toBe(length));

describe('plain text', () => {
  test.each([
    ['letters without white space', 'a'.repeat(5000), [3936, 1064]],
    ['a word that crosses the border', `${'a'.repeat(3900)} ${'b'.repeat(300)}`, [3901, 300]],
    ['white space just at the border', `${'a'.repeat(3935)} ${'b'.repeat(300)}`, [3936, 300]],
    ['four-byte characters behind one letter', `a${'😀'.repeat(1100)}`, [3933, 468]],
    ['a tail that is as long as a piece', `a\n${'b'.repeat(3936)}`, [2, 3936]],
  ])('is cut well: %s', (_what, text, expected) => {
    const pieces = splitTextByBytes(text);
    expect(bytes(pieces)).toEqual(expected);
    expect(pieces.join('')).toBe(text);
  });

  test('a combining mark can begin a piece, and joins its letter again', () => {
    const text = COMBINED.repeat(2000);
    expect(splitTextByBytes(text).join('')).toBe(text);
  });
});

describe('HTML', () => {
  const paragraph = (letters: number): string => `<p>${'x'.repeat(letters)}</p>`;

  test.each([
    ['behind an element', paragraph(4089) + paragraph(10), [4096, 17]],
    ['never inside one', `<div>${paragraph(3000)}${paragraph(3000)}</div>${paragraph(1)}`, [6025, 8]],
    ['elements that never close', `${'<br>'.repeat(1024)}tail`, [4096, 4]],
    ['behind a comment as behind a paragraph', `<!-- b -->${paragraph(4079)}tail`, [4096, 4]],
    ['an open element past the ceiling', `<p>ab${'x'.repeat(36_000)}`, [3, 36_002]],
    ['at white space when there is no tag', `ab ${'x'.repeat(36_000)}`, [3, 36_000]],
    ['a smaller-than sign that is none', `a > b ${'x'.repeat(5000)}`, [5006]],
  ])('is cut %s', (_where, html, expected) => {
    const pieces = splitHtmlByBytes(html);
    expect(bytes(pieces)).toEqual(expected);
    expect(pieces.join('')).toBe(html);
  });
});

describe('the marker', () => {
  const first = '\u2060\u2061\u200c\u200b\u200c\u200d\u200b\u200d\u200c\u200b\u2061\u2060';

  test('is written in zero-width digits', () => {
    expect(encodeChunkMarker(5, 0, 2)).toBe(first);
    expect(parseChunkMarker(`${first}hello`)).toEqual({ gid: 5, idx: 0, total: 2, body: 'hello' });
  });

  const marked = (...fields: string[]): string => `\u2060\u2061${fields.join('\u200d')}\u2061\u2060text`;
  test.each([
    ['an ordinary text', 'hello'],
    ['something before it', `x${first}`],
    ['no end', first.slice(0, -2)],
    ['a place behind the last', marked('\u200c', '\u200c', '\u200c')],
    ['no pieces at all', marked('\u200c', '\u200b', '\u200b')],
    ['an empty field', marked('\u200c', '', '\u200c')],
    ['a foreign digit', marked('\u200c', '0', '\u200c')],
    ['two fields', marked('\u200c', '\u200c')],
    ['four fields', marked('\u200c', '\u200b', '\u200c', '\u200c')],
    ['no text', null],
  ])('is not seen in: %s', (_what, text) => expect(parseChunkMarker(text)).toBeNull());
});

describe('what is sent', () => {
  const piece = encodeChunkMarker(7, 0, 3);

  test.each([
    ['a text at the threshold', 'a'.repeat(4096), 'text/plain', null],
    ['one letter more', 'a'.repeat(4097), 'text/plain', [3936, 161]],
    ['emoji count by their bytes', EMOJI.repeat(513), 'text/plain', [3936, 168]],
    ['a long record of another type', 'a'.repeat(9000), 'application/nuvra-message-metadata', null],
    ['a piece that is passed on', piece + 'a'.repeat(9000), 'text/plain', null],
    ['a huge one with little in it', piece.repeat(1000) + 'a'.repeat(4000), 'text/plain', null],
  ])('%s', (_what, text, contentType, expected) => {
    const pieces = chunkTextForSend(text, contentType, 5);
    const bodies = pieces?.map((one) => parseChunkMarker(one)!.body) ?? null;
    expect(bodies && bytes(bodies)).toEqual(expected);
    if (bodies) expect(bodies.join('')).toBe(text);
  });
});
