import { expect, test } from 'vitest';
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
