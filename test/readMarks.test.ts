import { expect, test, vi } from 'vitest';
import { rowsOf } from '../src/foundation/database';
import { addressOf, type Handset, openTown, say } from './kit';

const ALICE = addressOf('alice');
const BOB = addressOf('bob');

/** How far each of the user's own messages got, as this phone knows it. */
async function states({ address, nuvra }: Handset): Promise<unknown[]> {
  const result = await nuvra.ExecuteQuery(
    `select msg_id || ' ' || ifnull(state, '-') || ' ' || ifnull(received, '-') as state from messages
     where from_uri = ? and to_uri <> from_uri order by timestamp`,
    [address],
  );
  return rowsOf(result).map(({ state }) => state);
}

test('a phone that is killed while it catches up still hears that a message was read meanwhile', async () => {
  const town = await openTown();
  const [phone, tablet] = [await town.signIn('alice'), await town.signIn('alice', { phone: 'tablet' })];
  const bob = await town.signIn('bob');
  await expect.poll(() => tablet.nuvra.syncRequested).toBe(false);
  tablet.loseNetwork();
  await say(phone, BOB, 'hello', 'hello');
  await expect.poll(() => states(phone)).toEqual(['hello delivered -']);

  const applies = vi.spyOn(tablet.nuvra, '_applyPage').mockReturnValue(new Promise(() => undefined));
  tablet.regainNetwork();
  await expect.poll(() => applies.mock.calls.length).toBe(1);
  bob.nuvra.selectChatContact(ALICE);
  await bob.nuvra.confirmRead(ALICE, 'initial_load');
  await expect.poll(() => states(phone)).toEqual(['hello displayed 1']);
  await expect.poll(() => tablet.platform.keyValue.get(`earlyReport:${ALICE}:hello`)).toBe('displayed');
  tablet.kill();
  await tablet.open();
  await expect.poll(() => states(tablet)).toEqual(['hello displayed 1']);
});
