import { expect, test } from 'vitest';
import { anonymizeLog } from './anonymizeLog';

const dave = {
  name: 'Dave Jones',
  organization: 'Jones & Sons',
  uri: 'dave@alpha.test',
  uris: ['+31207654321@alpha.test', '0201234567'],
};
const ann = { name: 'Ann', organization: '', uri: 'ann@alpha.test', uris: [] };

test('support sees which lines are about the same person, and not who that is', () => {
  const log = `[call] Dave Jones (+31207654321, 0201234567) of Jones & Sons
[call] Dave Jones <dave@alpha.test>, not Annie but Ann`;
  expect(anonymizeLog(log, [dave, ann])).toBe(`[call] person1 (number1-1, number1-2) of company1
[call] person1 <alice@example1.com>, not Annie but person2`);
});
