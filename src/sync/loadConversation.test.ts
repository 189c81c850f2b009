import { expect, test } from 'vitest';
import { OWN, type OfflineAccount, offlineAccount } from '../../test/offlineAccount';
import type { Nuvra } from '../core/Nuvra';
import type { Value } from '../platform/database';

const BOB = 'bob@alpha.test';
const NUMBER = '+31201234567';

const shown = ({ state }: Nuvra): (string | null | undefined)[] => state.contactMessages.map(({ text }) => text);

async function openChat(account: OfflineAccount, uri: string, uris: string[] = []): Promise<void> {
  const { nuvra } = account;
  const selectedContact = { ...nuvra.newContact(uri, 'Them')!, uris };
  await nuvra._changeState({ selectedContact, contactsLoaded: true, allContacts: [selectedContact] });
  await nuvra.getMessages(selectedContact);
}

const sent = (to_uri: string): Record<string, Value> => ({ from_uri: OWN, to_uri, direction: 'outgoing' });

test('a chat shows what was exchanged with every address of its contact, newest first, and nothing else', async () => {
  const account = await offlineAccount();
  const { message, nuvra } = account;
  await message('1', BOB, { content: 'to me', unix_timestamp: 10 });
  await message('2', BOB, { content: 'to them', unix_timestamp: 20, ...sent(BOB) });
  await message('3', NUMBER, { content: 'by phone', unix_timestamp: 30 });
  await message('4', BOB, { content: 'deleted', deleted: 1 });
  await message('5', 'carol@alpha.test', { content: 'from carol' });
  await message('6', BOB, { content: '{}', content_type: 'application/nuvra-message-metadata' });
  await openChat(account, BOB, ['0031 20 123 45 67@beta.test']);
  expect(shown(nuvra)).toEqual(['by phone', 'to them', 'to me']);
  expect(nuvra.state.totalMessageExceeded).toBe(true);
});
