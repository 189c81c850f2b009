import { expect, test, vi } from 'vitest';
import { OWN, offlineAccount } from '../../test/offlineAccount';

const at = (second: number): Date => new Date(Date.UTC(2026, 0, 1, 0, 0, second));

test('the cursor moves with the journal, and never back', async () => {
  const { nuvra, values } = await offlineAccount();
  await nuvra.ExecuteQuery('insert into accounts (account) values (?)', [OWN]);
  const stored = async (): Promise<unknown> => (await values('select last_sync_id from accounts'))[0];
  const known = (): string | null => nuvra.state.lastSyncId;

  await nuvra.saveLastSyncId('live', false, at(9));
  expect(await stored()).toBeNull();

  await nuvra.saveLastSyncId('a', true, at(5));
  await expect.poll(known).toBe('a');
  await nuvra.saveLastSyncId('older', true, at(4));
  await nuvra.saveLastSyncId(null, true);
  expect(await stored()).toBe('a');

  await nuvra.saveLastSyncId('fetched', true, at(7), false, true);
  expect([await stored(), known()]).toEqual(['fetched', 'a']);
  await nuvra.saveLastSyncId('applied', true, at(5));
  await expect.poll(known).toBe('applied');

  await nuvra.saveLastSyncId(null, true, null, true);
  expect(await stored()).toBeNull();
  await expect.poll(known).toBeNull();
  expect(nuvra.state.lastSyncTimestamp).toEqual(at(5));
});

test.each([
  ['configured', [{ uri: 'echo@alpha.test', name: 'Echo' }], undefined, 0, 1],
  ['missing, and downloaded', [], {}, 1, 0],
  ['missing, and not to be had', [], undefined, 1, 1],
])('after the first sync, with test numbers %s', async (_how, testNumbers, downloaded, downloads, creations) => {
  const { nuvra } = await offlineAccount();
  await new Promise<void>((set) => nuvra.setState({ testNumbers, contactsLoaded: true }, set));
  const download = vi.spyOn(nuvra, 'downloadNuvraConfiguration').mockResolvedValue(downloaded as never);
  const create = vi.spyOn(nuvra, 'createTestNumbers').mockReturnValue();
  await nuvra.afterFirstSync();
  expect([download.mock.calls.length, create.mock.calls.length]).toEqual([downloads, creations]);
});

test('each request for older messages shows one page more, until there is none', async () => {
  const { nuvra } = await offlineAccount();
  const load = vi.spyOn(nuvra, 'getMessages').mockResolvedValue([]);
  await nuvra.loadEarlierMessages({ category: 'image', pinned: true });
  expect(load).not.toHaveBeenCalled();

  const selectedContact = nuvra.newContact('bob@alpha.test', 'Bob');
  await nuvra._changeState({ selectedContact, totalMessageExceeded: false });
  await expect.poll(() => load.mock.calls.length).toBe(1); // the chat has opened
  load.mockClear();
  await nuvra.loadEarlierMessages({ category: 'image', pinned: true });
  expect(nuvra.state.messageZoomFactor).toBe(2);
  expect(load.mock.lastCall?.[1]).toEqual({ category: 'image', pinned: true, origin: 'loadEarlier' });

  await new Promise<void>((set) => nuvra.setState({ totalMessageExceeded: true }, set));
  await nuvra.loadEarlierMessages();
  expect(nuvra.state.messageZoomFactor).toBe(2);
});
