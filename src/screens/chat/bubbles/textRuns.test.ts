import { expect, test } from 'vitest';
import { textRuns } from './textRuns';

const link = (text: string): object => ({ kind: 'link', text });
const hashtag = (text: string): object => ({ kind: 'hashtag', text });
const plain = (text: string): object => ({ kind: 'plain', text });

test.each([
  ['see http://a.example/x?y=1#z, ok', [plain('see '), link('http://a.example/x?y=1#z,'), plain(' ok')]],
  ['(ftp://files.example)', [plain('('), link('ftp://files.example)')]],
  ['www.a.example and mailto:bob', [plain('www.a.example and mailto:bob')]],
  ['a:// b ://c', [plain('a:// b ://c')]],
  ['#one#two #drei_3 #été # x', [hashtag('#one'), hashtag('#two'), plain(' '), hashtag('#drei_3'), plain(' #été # x')]],
  ['', []],
])('"%s" is read in its parts', (text, runs) => expect(textRuns(text)).toEqual(runs));

test('a long word without a link takes no time', () => {
  const start = process.cpuUsage();
  textRuns('a'.repeat(500_000));
  expect(process.cpuUsage(start).user).toBeLessThan(1_000_000); // microseconds of work, however busy the machine is
});

test('of a text without end the beginning is drawn, with so many links', () => {
  expect(textRuns('a'.repeat(1_000_000))).toEqual([plain(`${'a'.repeat(100_000)}…`)]);
  const runs = textRuns('http://a.example '.repeat(3000));
  expect(runs.filter(({ kind }) => kind === 'link')).toHaveLength(1000);
  expect(runs.map(({ text }) => text).join('')).toBe('http://a.example '.repeat(3000));
});
