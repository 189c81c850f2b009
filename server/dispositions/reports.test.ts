// @vitest-environment node
import { expect, test } from 'vitest';
import type { Disposition } from '../../src/nuvrartc/types';
import type { RawClient } from '../testing/RawClient';
import { ALICE, BOB, MALLORY, town } from '../testing/town';

const { signIn } = town();

/**
 * Always addressed to Alice, so it fits only messages that she sent.
 */
const report = (from: RawClient, message_id: string, state: Disposition): Promise<object> =>
  from.ask('account-send-disposition-notification', {
    account: from.account,
    receiver: ALICE,
    message_id,
    state,
    timestamp: new Date().toISOString(),
  });
const statesHeardBy = (client: RawClient): string[] => client.of('message-state-changed').map(({ state }) => state);

test('all devices of the sender hear how far a message got, and never that it went back', async () => {
  const [phone, tablet, bob] = [await signIn('alice'), await signIn('alice', 'tablet'), await signIn('bob')];
  const id = await phone.say(BOB, 'hello');
  // The last two come after "displayed", and are answered without an error but change nothing.
  for (const state of ['delivered', 'displayed', 'delivered', 'error'] as const) await report(bob, id, state);
  await phone.settle();
  await tablet.settle();
  // Only the phone sent the message, so the tablet hears no "accepted".
  expect(statesHeardBy(phone)).toEqual(['accepted', 'delivered', 'displayed']);
  expect(statesHeardBy(tablet)).toEqual(['delivered', 'displayed']);
  expect((await phone.sync())[0]?.state).toBe('displayed');
});

test('only the receiver may report', async () => {
  const [alice, mallory] = [await signIn('alice'), await signIn('mallory')];
  const id = await alice.say(BOB, 'hello');
  await alice.say(MALLORY, 'hello');
  // Mallory has a message from Alice too, but this id belongs to the one for Bob.
  await expect(report(mallory, id, 'displayed')).rejects.toThrow('404');
  expect((await alice.sync())[0]?.state).toBe('accepted');
});

test('a device that was away hears at its next registration what it missed, also into a dead socket', async () => {
  const [alice, bob] = [await signIn('alice'), await signIn('bob')];
  const id = await alice.say(BOB, 'hello');
  // The phone has left the network, and neither it nor the server knows.
  alice.socket.pause();
  // The server sends this into a socket that nobody reads, so it must not count as heard.
  await report(bob, id, 'delivered');
  alice.socket.terminate();

  // Signs in as the same device as before; another one would need its own name, like the tablet
  // above.
  const again = await signIn('alice');
  await again.hears('message-state-changed');
  expect(statesHeardBy(again)).toEqual(['delivered']);
  await expect
    .poll(async () => {
      // Each round signs in anew, because word that `again` heard the report may reach the server
      // a little later. Until then the report is sent once more.
      const later = await signIn('alice');
      await later.settle();
      return later.events;
    })
    .toEqual([]);
});
