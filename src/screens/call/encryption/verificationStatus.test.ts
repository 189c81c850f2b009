import { expect, test } from 'vitest';
import type { Contact } from '../../../contacts/contact';
import { type Agreement, verificationStatus } from './verificationStatus';

const sealed: Agreement = {
  state: 'key-active',
  sas: { chars: 'ABCD', emojis: '🐶🐱🐭🐘' },
  continuityState: 'first-time',
  peerDeviceId: null,
  localRs1: null,
  provenKey: 'key',
};
const known = { publicKey: 'key', localProperties: { zrtp: { publicKey: 'key' } } };
const secret = new Uint8Array(32);

test.each<[string, Partial<Agreement>, Partial<Contact> | null, ReturnType<typeof verificationStatus>]>([
  ['nothing is proven yet', { state: 'key-agreed' }, known, null],
  ['there are no signs', { sas: null }, known, null],
  [
    'both phones kept the secret, whatever became of the key',
    { continuityState: 'verified' },
    { publicKey: 'new' },
    'verified',
  ],
  ['the secrets differ', { continuityState: 'mismatch' }, known, 'mismatch'],
  ['nobody has compared', {}, { publicKey: 'key' }, 'unverified'],
  ['a stranger calls', {}, null, 'unverified'],
  ['it is another phone of theirs', { peerDeviceId: 'tablet' }, known, 'unverified'],
  ['they have signed with the key of that time', { peerDeviceId: 'phone', localRs1: secret }, known, 'verified'],
  ['their phone has no name', {}, known, 'verified'],
  ['nobody has signed', { provenKey: null }, known, 'unverified'],
  ['their key has changed', { provenKey: 'new' }, { ...known, publicKey: 'new' }, 'mismatch'],
  ['their key has gone', {}, { ...known, publicKey: null }, 'mismatch'],
])('when %s', (_when, agreement, contact, status) =>
  expect(verificationStatus({ ...sealed, ...agreement }, contact as Contact | null)).toBe(status),
);
