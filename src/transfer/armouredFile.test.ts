/*
 * Compares armourFile with the armour that openpgp itself makes of the same bytes, on a phone kept
 * in memory. Line breaks are taken out first, and the line length is checked apart.
 */
import { armor, enums } from 'openpgp';
import { beforeAll, expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { phone, usePhone } from '../platform/phone';
import { armourFile } from './armouredFile';

beforeAll(() => usePhone(startRun(memoryPhone('alice')).phone));

test('an encrypted file is written as the armour that OpenPGP programs read', async () => {
  // Two whole pieces and 50 bytes more: 45 of those fill a line and 5 leave a short one, which the
  // length check skips.
  const message = Uint8Array.from({ length: 2 * 138_240 + 50 }, (_, place) => (place * 31) ^ (place >> 8));
  await phone.files.writeBytes('/documents/message', message);
  const steps: number[] = [];
  await armourFile('/documents/message', '/documents/message.asc', (done) => steps.push(done));
  const lines = (await phone.files.readText('/documents/message.asc')).split('\n');
  const reference = armor(enums.armor.message, message, undefined, undefined, undefined, true);
  expect(lines.join('')).toBe(reference.replace(/\s*\n/g, ''));
  expect(lines.slice(0, 2)).toEqual(['-----BEGIN PGP MESSAGE-----', '']);
  expect(lines.slice(2, -4).every((line) => line.length === 60)).toBe(true);
  expect(steps).toEqual([138_240, 276_480, message.length]);
});
