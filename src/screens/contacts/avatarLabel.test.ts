import { expect, test } from 'vitest';
import { avatarLabel } from './avatarLabel';

test.each([
  ['Ana Maria Lopez', 'ana@alpha.test', 'AM'],
  ['ana', 'ana.lopez@alpha.test', 'AN'],
  ['', 'ana.lopez@alpha.test', 'AN'],
  ['Ana.Lopez', 'ana.lopez@alpha.test', 'AN'],
  ['', '+31201234567', '67'],
  ['+31201234567', '+31201234567@alpha.test', '67'],
  ['+31 20 123', '+31201234567', '67'],
  ['+31201234567', 'ana@alpha.test', '+3'],
  ['Ana', '+31201234567', 'AN'],
  ['𝒜na 𝒵oe', 'ana@alpha.test', '𝒜𝒵'],
  [' ', '', ''],
])('"%s" at "%s" reads "%s"', (name, uri, label) => expect(avatarLabel({ name, uri })).toBe(label));
