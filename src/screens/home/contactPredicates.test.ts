import { expect, test } from 'vitest';
import { canReceiveVoiceMemo, canShareLocationWith, isLeadingPhoneNumberUri } from './contactPredicates';

test.each([
  ['bob@home.test', true],
  ['9000@conference.home.test', false],
  ['guest42@guest.home.test', false],
  ['bob@192.168.1.7', false],
  ['+31207654321', false],
  ['0031207654321@home.test', false],
  ['3333@home.test', true],
  ['', false],
])('%s can get a voice memo, and with a key a place: %s', (uri, possible) => {
  expect(canReceiveVoiceMemo({ uri })).toBe(possible);
  expect(canShareLocationWith({ uri, publicKey: 'key' })).toBe(possible);
  expect(canShareLocationWith({ uri, publicKey: null })).toBe(false);
});

test('the number of a link is not yet one to dial', () => {
  expect(isLeadingPhoneNumberUri('tel:+31207654321')).toBe(false);
});
