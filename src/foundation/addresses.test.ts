import { expect, test } from 'vitest';
import * as addresses from './addresses';

test.each([
  ['room@videoconference.alpha.test;transport=tls', undefined, true],
  ['room@VIDEO.alpha.test;x=1', 'Video.Alpha.test', true],
  ['room@alpha.test', undefined, false],
  ['conference.alpha.test', undefined, false],
  ['room@', '', false],
  [null, 'alpha.test', false],
])('%s is a conference room of %s: %s', (address, domain, expected) =>
  expect(addresses.isConferenceUri(address, domain)).toBe(expected),
);

test.each([
  [' Alice.B-c_1@Alpha.test', true, true],
  ['élodie@alpha.test', false, true],
  ['alice@例え.テスト', false, true],
  ['+3120@alpha.test', false, false],
  ['alice..b@alpha.test', false, false],
  ['alice@alpha.t', false, false],
  ['alice@beta@alpha.test', false, false],
  ['@alpha.test', false, false],
  [`${'a'.repeat(245)}@alpha.test`, false, false],
  [7, false, false],
])('%s is a SIP address: %s, an e-mail address: %s', (text, sip, email) => {
  expect(addresses.isSipAddress(text)).toBe(sip);
  expect(addresses.isEmailAddress(text)).toBe(email);
});

test.each([
  ['alice', true],
  ['+31 20 123', true],
  ['*@anywhere', true],
  ['https://alpha.test/call/8C2F0B6E-1111-4222-8333-944455556666?x=1', true],
  ['https://alpha.test/call/alice%40beta.test', true],
  ['nuvra://alpha.test/conference/party', true],
  ['https://alpha.test/about', false],
  ['see you later', false],
  ['  ', false],
])('a contact may have the address "%s": %s', (text, usable) =>
  expect(addresses.isUsableContactAddress(text, 'alpha.test')).toBe(usable),
);

test.each([
  ['+41 44 123 45 67@alpha.test', '67'],
  ['+4@alpha.test', '4'],
  ['044@conference.alpha.test', null],
  ['441234567', null],
  ['+--', null],
  [undefined, null],
])('the avatar of %s shows %s', (address, label) => expect(addresses.phoneAvatarLabel(address)).toBe(label));

test.each([
  ['tel:+41 (44) 123-45-67', '+41441234567@alpha.test', '+41441234567'],
  ['+41 44 123@beta.test', '+4144123@beta.test', '+4144123@beta.test'],
  [' "Al" <alice>@beta.test', 'Alalice@beta.test', '"Al" <alice>@beta.test'],
  ['alice', 'alice@alpha.test', 'alice'],
])('"%s" as typed means %s, and is dialled as %s', (typed, address, dialled) => {
  expect(addresses.normalizeUri(typed, 'alpha.test')).toBe(address);
  expect(addresses.cleanDialHandle(typed)).toBe(dialled);
});

test.each([
  ['x@guest.alpha.test', true, addresses.ANONYMOUS_URI],
  ['x@Anonymous.invalid', false, addresses.ANONYMOUS_URI],
  ['Bob@anonymous', true, 'Bob@anonymous'],
  ['bob@10.0.0.5', true, 'bob@10.0.0.5'],
  ['bob@alpha.test', false, 'bob@alpha.test'],
  [null, false, null],
])('%s is anonymous: %s, and known as %s', (address, anonymous, identity) => {
  expect(addresses.isAnonymous(address)).toBe(anonymous);
  expect(addresses.normalizeAnonymousUri(address)).toBe(identity);
});
