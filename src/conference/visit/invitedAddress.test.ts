import { expect, test } from 'vitest';
import { invitedAddress } from './invitedAddress';

test.each([
  ['0 20 555', { replaceLeadingZero: '+31', replacePlus: '00' }, '003120555@a.test'],
  ['+31 (0)20 765-43-21', { replaceLeadingZero: '+31', replacePlus: '00' }, '0031207654321@a.test'],
  ['0031 20', { replaceLeadingZero: '+31' }, '003120@a.test'],
  ['+3120', { replacePlus: '' }, '3120@a.test'],
  ['+3120@b.test', { replacePlus: '00' }, '003120@b.test'],
  ['ben', {}, 'ben@a.test'],
  [' ', {}, ''],
])('"%s" under %j is called as %s', (typed, rules, address) =>
  expect(invitedAddress(typed, { defaultDomain: 'a.test', rules })).toBe(address),
);
