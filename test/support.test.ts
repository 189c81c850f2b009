import { expect, test } from 'vitest';
import { rowsOf } from '../src/foundation/database';
import { addressOf, type Handset, openTown } from './kit';

const SUPPORT = addressOf('support');
const LOG = '10:00 [call] dialled carol@alpha.test';
const send = (phone: Handset, options?: { silent: boolean }): Promise<boolean> =>
  phone.nuvra.requestSupportFromLogs(LOG, phone.address, options ? 'Crash report' : undefined, options);

test.each(['bob', 'dora'] as const)('%s sends a log, which only support can read', async (name) => {
  const town = await openTown();
  const [sender, support] = [await town.signIn(name), await town.signIn('support')];
  expect(await send(sender)).toBe(true);
  await sender.shows('Please describe the problem or send screenshots');
  expect(sender.nuvra.state.selectedContact?.uri).toBe(SUPPORT);

  support.nuvra.selectChatContact(sender.address);
  await support.shows('Request for support');
  await expect.poll(() => support.nuvra.state.contactMessages.some(({ metadata }) => metadata.filename)).toBe(true);
  const seen = (await town.server.controls.relayLog()).map(({ frame }) => frame).join();
  expect(seen).not.toMatch(/Request for support|dialled/);
});

test('a report that nobody has asked for stays out of sight', async () => {
  const town = await openTown();
  const bob = await town.signIn('bob');
  const tablet = await town.signIn('bob', { phone: 'tablet' });
  await town.signIn('support');
  expect(await send(bob, { silent: true })).toBe(true);
  for (const other of [tablet, await town.signIn('bob', { phone: 'third phone' })]) {
    const copies = async (): Promise<number> =>
      rowsOf(await other.nuvra.ExecuteQuery('select 1 from messages where to_uri = ?', [SUPPORT])).length;
    await expect.poll(copies).toBe(2);
    expect(other.nuvra.lookupContact(SUPPORT)).toBeNull();
  }
  expect(bob.nuvra.state.selectedContact).toBeNull();
  const contact = bob.nuvra.lookupContact(SUPPORT)!;
  expect(Date.now() - contact.timestamp.getTime()).toBeGreaterThan(80 * 24 * 3_600_000);
});

test('whoever is offline reads why nothing was sent, and support gets nothing from itself', async () => {
  const town = await openTown();
  const bob = await town.signIn('bob');
  bob.loseNetwork();
  await expect.poll(() => bob.nuvra.canSend()).toBe(false);
  expect(await send(bob)).toBe(false);
  await bob.shows('Connection not ready, please try again');
  expect(await send(await town.signIn('support'))).toBe(false);
});

test('a crash is reported at the next start, with its error', async () => {
  const town = await openTown();
  const [bob, support] = [await town.signIn('bob'), await town.signIn('support')];
  bob.platform.errors.handler()(new Error('NUVRA dev test crash'), true);
  expect(bob.phone.view().appState).toBeNull();
  await bob.reopen();
  await bob.registered();
  const sent: string[] = [];
  await bob.nuvra.flushExitReports({
    accountId: bob.address,
    log: () => undefined,
    dispatch: async (report) => {
      sent.push(report);
      return bob.nuvra.requestSupportFromLogs(report, bob.address, 'Crash report', { silent: true });
    },
  });
  expect(sent).toHaveLength(1);
  expect(sent[0]).toContain('error:       Error: NUVRA dev test crash');
  expect(sent[0]).not.toContain(bob.address);
  await expect.poll(() => support.nuvra.lookupContact(bob.address)?.unread.length).toBeGreaterThan(0);
});
