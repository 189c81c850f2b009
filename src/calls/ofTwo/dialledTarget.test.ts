import { expect, test } from 'vitest';
import type { PstnRules } from '../../foundation/phoneNumbers';
import { dialledTarget } from './dialledTarget';

const dutch: PstnRules = { replaceLeadingZero: '+31', replacePlus: '00' };

test.each<[string, PstnRules, string]>([
  ['tel:+31-20-765 43 21', dutch, '0031207654321'],
  ['0207654321@alpha.test', dutch, '0031207654321@alpha.test'],
  ['+310207654321', dutch, '0031207654321'],
  ['0044207654321', dutch, '0044207654321'],
  ['010 44 20 7654 3210', { replaceLeadingZero: '+81', replacePlus: '010' }, '010442076543210'],
  ['+31207654321', { replacePlus: '' }, '31207654321'],
  ['+31207654321', {}, '+31207654321'],
  ['bob@alpha.test', dutch, 'bob@alpha.test'],
])('%s with the rules %j is dialled as %s', (typed, rules, dialled) =>
  expect(dialledTarget(typed, rules)).toBe(dialled),
);
