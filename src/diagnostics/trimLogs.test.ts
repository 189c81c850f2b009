import { expect, test } from 'vitest';
import { trimmedLog } from './trimLogs';

const log = (lines: number, from = 0, end = ''): string =>
  Array.from({ length: lines }, (_, line) => `line ${from + line}${end}\r\n`).join('');

test.each([
  ['5050 lines stay', log(5050), null],
  ['of 5051 lines the newest 5000 stay', log(5051), log(5000, 51)],
  ['few lines stay, however long', log(3000, 0, 'x'.repeat(400)), null],
  ['long lines are trimmed earlier', log(5010, 0, 'x'.repeat(400)), log(5000, 10, 'x'.repeat(400))],
])('%s', (_, before, after) => expect(trimmedLog(before) === after).toBe(true));
