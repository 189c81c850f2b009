import { expect, test } from 'vitest';
import { generateColor, materialColors, murmurHash3 } from './materialColors';

test('the hash is the one that everybody computes, whatever the length of the text', () => {
  expect(['', 'hello', 'hello, world', 'The quick brown fox jumps over the lazy dog'].map(murmurHash3)).toEqual([
    0, 0x248bfa47, 0x149bbb7f, 0x2e4ff723,
  ]);
});

test('every family of colours is whole, and addresses are spread over all of them', () => {
  const families = Object.values(materialColors);
  for (const family of families) {
    expect(Object.values(family).filter((color) => /^#[0-9A-F]{6}$/.test(color))).toHaveLength(10);
  }
  const used = Array.from({ length: 500 }, (_, number) => generateColor(`user${number}@alpha.test`));
  expect(new Set(used)).toEqual(new Set(families));
});
