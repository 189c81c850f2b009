import { expect, test } from 'vitest';
import { offlineAccount } from '../../../test/offlineAccount';

test.each([
  ['bob@alpha.test', 'bob@alpha.test'],
  ['+31201234567', '+31201234567@alpha.test'],
])('calls from before the removal of the chat with %s stay away', async (chat, peer) => {
  const { nuvra } = await offlineAccount();
  nuvra.setState({ contactsLoaded: true });
  const removed = Date.UTC(2026, 0, 1);
  await nuvra.removeConversation(chat, removed);
  const note = { peer, text: 'Outgoing call', direction: 'outgoing' } as const;
  expect(await nuvra._saveCallNote({ ...note, callId: 'one', at: new Date(removed - 1000) })).toBe(false);
  expect(await nuvra._saveCallNote({ ...note, callId: 'two', at: new Date(removed + 1000) })).toBe(true);
});
