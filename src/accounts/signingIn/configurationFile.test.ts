import { expect, test } from 'vitest';
import { onlyText } from './configurationFile';

const url = 'https://alpha.test/config.json';
test.each([
  [{ Answer: [{ data: `"${url}"` }] }, url],
  [{ Answer: [{ data: url }] }, url],
  [{ Answer: [{ data: url }, { data: url }] }, null],
  [{ Answer: [{ data: 7 }] }, null],
  [{ Status: 3 }, null],
  [null, null],
])('the domain answers %o, which means %s', (answer, found) => expect(onlyText(answer)).toBe(found));
