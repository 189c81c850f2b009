import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { OWN, offlineAccount } from '../../test/offlineAccount';

test('what waited for settled contacts goes on, once', async () => {
  const { nuvra } = await offlineAccount();
  nuvra.requestSyncConversations = vi.fn<typeof nuvra.requestSyncConversations>();
  nuvra._surfaceOrHoldKeyModal = vi.fn<typeof nuvra._surfaceOrHoldKeyModal>();
  nuvra._pendingFirstJournalSync = ['1', { since: '2026-01-01' }];
  nuvra._pendingKeyModal = true;
  nuvra._abMarkImportFinished();
  nuvra._abMarkImportFinished(OWN);
  expect(nuvra.requestSyncConversations).toHaveBeenCalledExactlyOnceWith('1', { since: '2026-01-01' });
  expect(nuvra._surfaceOrHoldKeyModal).toHaveBeenCalledExactlyOnceWith('addressbook synced');
  await expect.poll(() => nuvra._abHealedAccounts.has(OWN)).toBe(true);
});

test('contacts are not repaired while those of the server are still on their way', async () => {
  const { nuvra } = await offlineAccount();
  await changeState(nuvra, { addressBookServer: true });
  await nuvra.healContactStore();
  expect(nuvra._abHealedAccounts.size).toBe(0);
  nuvra._abServerFetched = true;
  await nuvra.healContactStore();
  expect(nuvra._abHealedAccounts.size).toBe(1);
});
