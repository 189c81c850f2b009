import { expect, test } from 'vitest';
import type { Nuvra } from '../core/Nuvra';
import { offlineAccount } from '../../test/offlineAccount';

async function withContacts(...contacts: Record<string, string>[]): Promise<Nuvra> {
  const { insert, nuvra } = await offlineAccount();
  for (const contact of contacts) await insert('contacts', { contact_id: contact['uri']!, ...contact });
  await nuvra.loadNuvraContacts('test');
  return nuvra;
}

test('a telephone number is one person however it is written', async () => {
  const nuvra = await withContacts(
    { uri: '+31201234567' },
    { uri: 'bob@alpha.test', uris: '0049301234567@alpha.test' },
  );
  const found = (...addresses: string[]): (string | undefined)[] =>
    addresses.map((address) => nuvra.lookupContact(address)?.uri);
  const forms = ['+31201234567', '0031201234567', '+31201234567@alpha.test', '0031201234567@alpha.test'];
  expect(found(...forms)).toEqual(forms.map(() => '+31201234567'));
  expect(found('+49301234567', '0049301234567')).toEqual(['bob@alpha.test', 'bob@alpha.test']);
  expect(found('+4930123456', '0031201234567@beta.test')).toEqual([undefined, undefined]);
});

test('a blocked contact is blocked under every address, and nobody else is', async () => {
  const nuvra = await withContacts(
    { uri: 'mallory@alpha.test', uris: 'Mallory@Beta.test,+31201234567', tags: 'blocked' },
    { uri: 'bob@alpha.test', tags: 'muted' },
    { uri: '0201234567' }, // from before the phone knew the country
  );
  await nuvra.setAccountSetting('pstn.replaceLeadingZero', '+31');
  const blocked = [
    'mallory@alpha.test',
    'MALLORY@beta.test',
    '0031201234567@alpha.test',
    ' mallory@beta.test ',
    '0201234567',
  ];
  expect(blocked.map(nuvra.isBlockedUri)).toEqual(blocked.map(() => true));
  expect(['bob@alpha.test', 'eve@beta.test', 'constructor', ''].map(nuvra.isBlockedUri)).not.toContain(true);
  nuvra.toggleBlocked(nuvra.lookupContact('mallory@alpha.test')!);
  expect(nuvra.isBlockedUri('mallory@beta.test')).toBe(false);
});

test('somebody new is found while being stored, and an address in capitals is nobody new', async () => {
  const nuvra = await withContacts({ uri: 'bob@alpha.test', name: 'Bob', unread_messages: '1' });
  const carol = nuvra.lookupContact('carol', true, true);
  expect(nuvra.lookupContact('carol@alpha.test', true, true)).toBe(carol);
  expect(nuvra.lookupContact('Bob@Alpha.test', true, true)?.unread).toEqual(['1']);
  expect(nuvra.lookupContact('eve@guest.test', true)).toMatchObject({ name: 'Anonymous caller' });
  await expect
    .poll(() => nuvra.state.allContacts.map(({ uri }) => uri))
    .toEqual(['bob@alpha.test', 'carol@alpha.test']);
});

test('a push names who has no name yet, once', async () => {
  const nuvra = await withContacts({ uri: 'bob@alpha.test', name: 'bob' });
  expect(nuvra.applyPushDisplayName('bob@alpha.test', 'BOB')).toBeNull();
  expect(nuvra.applyPushDisplayName('bob@alpha.test', 'Bob the builder')).toMatchObject({ name: 'Bob the builder' });
  expect(nuvra.applyPushDisplayName('bob@alpha.test', 'Somebody else')).toBeNull();
  await expect.poll(() => nuvra.state.allContacts[0]?.name).toBe('Bob the builder');
});
