import { expect, test } from 'vitest';
import { rowsOf } from '../src/foundation/database';
import { befriend, type Handset, openTown, say } from './kit';
import { answer, canBeWoken, dial, talk } from './kit/calling';

const WAIT = { interval: 5 };
const allowed = { permissions: 'granted' } as const;

const bubbles = ({ nuvra }: Handset): (string | null | undefined)[] =>
  nuvra.state.contactMessages.filter(({ system }) => !system).map(({ text }) => text);
const notices = ({ phone }: Handset): string[] =>
  phone.view().notifications.map(({ body, title }) => `${title}: ${body}`);

test.each(['android', 'ios'] as const)(
  'on %s, a closed app is told of friends alone, and a tap opens their chat with one message, which can be deleted',
  async (os) => {
    const town = await openTown();
    const bob = await town.signIn('bob', { ...allowed, os });
    const [alice, mallory] = [await town.signIn('alice', allowed), await town.signIn('mallory', allowed)];
    for (const name of ['alice', 'mallory'] as const) await befriend(bob, name);
    await befriend(alice, 'bob');
    const blocked = bob.nuvra.lookupContact(mallory.address);
    await bob.nuvra.saveContactByUser({ uri: mallory.address, tags: ['blocked'] }, blocked);
    await canBeWoken(bob);
    bob.close();
    await say(mallory, bob.address, 'hi');
    await say(alice, bob.address, 'hello', 'one');
    await expect.poll(() => notices(bob), WAIT).toEqual([expect.stringMatching(/^New message: From Alice/i)]);
    expect(bob.phone.view().badge).toBe(1);

    bob.phone.tapNotification(bob.phone.view().notifications[0]!.id);
    await bob.opens();
    await expect.poll(() => bubbles(bob), WAIT).toEqual(['hello']);
    const stored = async (): Promise<number> =>
      rowsOf(await bob.nuvra.ExecuteQuery(`select 1 from messages where msg_id = 'one'`)).length;
    await expect.poll(stored, WAIT).toBe(1); // the connection has brought it too
    expect(bubbles(bob)).toEqual(['hello']);
    await bob.nuvra.deleteMessage('one', alice.address);
    await expect.poll(() => bubbles(bob)).toEqual([]);
    await bob.reopen();
    await bob.registered();
    bob.nuvra.selectChatContact(alice.address);
    await expect.poll(() => bob.nuvra.state.firstSyncPending, WAIT).toBe(false);
    // The push comes once more, late.
    await bob.nuvra.incomingMessageFromPush('one', alice.address, 'hello', 'text/plain', null);
    expect(bubbles(bob)).toEqual([]);
    expect(bob.nuvra.state.incomingMessage).toEqual({});
  },
);

test.each(['android', 'ios'] as const)(
  'on %s, a tapped message shows without a network, and to nobody but whom it was sent',
  async (os) => {
    const town = await openTown();
    const [alice, bob] = [await town.signIn('alice', allowed), await town.signIn('bob', { ...allowed, os })];
    await befriend(bob, 'alice');
    await canBeWoken(bob);
    const receive = async (text: string): Promise<string> => {
      await say(alice, bob.address, text);
      await expect.poll(() => bob.phone.view().notifications, WAIT).toHaveLength(1);
      return bob.phone.view().notifications[0]!.id;
    };
    bob.close();
    const first = await receive('hello');
    bob.loseNetwork();
    bob.phone.tapNotification(first);
    await bob.opens();
    await expect.poll(() => bubbles(bob), WAIT).toEqual(['hello']);

    bob.regainNetwork();
    await bob.registered();
    bob.nuvra.goBackToHome();
    bob.phone.home();
    const second = await receive('for Bob alone');
    bob.nuvra.logout();
    bob.phone.tapNotification(second);
    expect(bob.nuvra.state).toMatchObject({ selectedContact: null, incomingMessage: {} });
  },
  40_000,
);

test.each(['android', 'ios'] as const)('on %s, a message that is tapped during a call is seen', async (os) => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice', allowed), await town.signIn('bob', { ...allowed, os })];
  const carol = await town.signIn('carol', allowed);
  for (const name of ['alice', 'carol'] as const) await befriend(bob, name);
  await canBeWoken(bob);
  dial(bob, alice.address);
  await answer(alice);
  await talk(alice, bob);
  const tapMessageOf = async (writer: Handset, once = (): boolean => true): Promise<void> => {
    await say(writer, bob.address, 'look');
    await expect.poll(once, WAIT).toBe(true);
    await expect.poll(() => bob.phone.view().notifications, WAIT).toHaveLength(1);
    bob.phone.tapNotification(bob.phone.view().notifications[0]!.id);
    await expect.poll(() => bubbles(bob), WAIT).toEqual(['look']);
    expect(bob.nuvra.currentRoute).toBe('/ready');
    expect(bob.nuvra.state.selectedContact?.uri).toBe(writer.address);
  };
  await tapMessageOf(carol);
  bob.nuvra.goBackToCall();
  await talk(alice, bob);
  bob.phone.home();
  // The push comes first, and then the app opens her chat, which nobody sees.
  await town.server.controls.disturbMessages({ what: { delayMs: 100 }, times: 1 });
  await tapMessageOf(alice, () => bob.nuvra.currentRoute === '/ready');
  await talk(alice, bob);
});

test('what a push brings shows once, and only what people have written', async () => {
  const town = await openTown();
  const bob = await town.signIn('bob', allowed);
  await befriend(bob, 'mallory');
  const blocked = bob.nuvra.lookupContact('mallory@alpha.test');
  await bob.nuvra.saveContactByUser({ uri: 'mallory@alpha.test', tags: ['blocked'] }, blocked);
  const push = (id: string, from: string, content: string, type = 'text/plain', name: string | null = null): unknown =>
    bob.nuvra.incomingMessageFromPush(id, from, content, type, name);
  await push('1', 'mallory@alpha.test', 'hi');
  await push('2', 'dora@beta.test', '?OTR:hidden');
  await push('3', 'dora@beta.test', '{}', 'application/nuvra-zrtp-negotiation');
  await push('4', 'dora@beta.test', '\u2060\u2061\u200b\u200d\u200b\u200d\u200c\u200b\u2061\u2060a piece');
  expect(bob.nuvra.state.incomingMessage).toEqual({});
  expect(bob.nuvra.lookupContact('dora@beta.test')).toBeNull();
  await push('5', 'dora@beta.test', '<b onclick="x()">Lunch?</b>', 'text/html', 'Dora Adeyemi');
  expect(bob.nuvra.state.incomingMessage['dora@beta.test']).toMatchObject({ _id: '5', text: 'Lunch?' });
  expect(bob.nuvra.state.incomingMessage['dora@beta.test']!.html).not.toContain('onclick');
  await expect.poll(() => bob.nuvra.lookupContact('dora@beta.test')?.name).toBe('Dora Adeyemi');
});

test('a record that cannot be read keeps no other from being dealt with', async () => {
  const town = await openTown();
  const bob = await town.signIn('bob', allowed);
  const { keyValue } = bob.platform;
  await keyValue.set('incomingCall:broken', '{');
  await keyValue.set('incomingMessage', '{"event":');
  await keyValue.set('incomingMessageOfOthers', JSON.stringify(pushOf('1', 'carol@alpha.test')));
  await keyValue.set('incomingMessage2', JSON.stringify(pushOf('2', 'bob@alpha.test')));
  await bob.nuvra.checkPendingActions();
  await expect.poll(() => bob.nuvra.state.incomingMessage['dora@beta.test']?._id).toBe('2');
  expect((await keyValue.keys()).filter((key) => key.startsWith('incoming'))).toEqual([]);
});

const pushOf = (id: string, account: string): Record<string, string> => ({
  event: 'message',
  message_id: id,
  from_uri: 'dora@beta.test',
  content: 'Lunch?',
  content_type: 'text/plain',
  account,
});
