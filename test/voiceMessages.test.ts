import { expect, test } from 'vitest';
import type { ChatMessage } from '../src/foundation/chatMessage';
import { befriend, type Handset, openTown, say } from './kit';
import { answer, canBeWoken, dial, isAtRest, talk } from './kit/calling';

const allowed = { permissions: 'granted' } as const;

const allNamed = (name: string): HTMLElement[] =>
  [...document.querySelectorAll<HTMLElement>('[aria-label]')].filter(({ ariaLabel }) => ariaLabel === name);
/** Both phones lie on one table: alice's is the first. */
const named = (name: string, phone: 'first' | 'last'): HTMLElement | undefined =>
  allNamed(name).at(phone === 'first' ? 0 : -1);
async function press(name: string, phone: 'first' | 'last' = 'first'): Promise<void> {
  await expect.poll(() => named(name, phone), { message: `"${name}" can be pressed` }).toBeDefined();
  named(name, phone)!.click();
}

async function openChat({ nuvra }: Handset, name: string): Promise<void> {
  await nuvra.createChatContact(name);
  await expect.poll(() => nuvra.state.selectedContact?.uri).toBe(`${name}@alpha.test`);
}

/** Whoever was never asked for the microphone is asked by the first press. */
async function record(alice: Handset, ms: number): Promise<void> {
  const { answer, setPermission, whenAsked } = alice.phone;
  setPermission('bluetooth', 'blocked');
  setPermission('microphone', 'denied');
  await press('Record a voice message');
  for (let asked = ''; asked !== 'microphone'; ) {
    const question = await whenAsked('permission');
    asked = question.asked.permission;
    answer(question, asked === 'microphone' ? 'granted' : 'denied');
  }
  await press('Start recording');
  await alice.shows('Recording audio');
  await new Promise((over) => setTimeout(over, ms));
}

test('a voice message has its second tick only once it was played, and tells how much was heard', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  await befriend(alice, 'bob');
  await openChat(alice, 'bob');
  await record(alice, 300);
  await press('Stop recording');
  named('Stop recording', 'first')?.click(); // a double tap
  await alice.shows('Audio recording ready');
  expect(alice.nuvra.state.contactMessages).toEqual([]);

  const bob = await town.signIn('bob');
  await befriend(bob, 'alice');
  await openChat(bob, 'alice');
  await press('Send voice message');
  const sent = (): ChatMessage | undefined => alice.nuvra.state.contactMessages[0];
  await expect.poll(() => bob.nuvra.state.contactMessages[0]?.audio).toBeTruthy();
  await expect.poll(() => sent()?.sent).toBe(true);
  expect(sent()?.received).toBeFalsy();

  await expect.poll(() => allNamed('Play').length).toBe(2); // else alice hears herself
  await press('Play', 'last');
  await expect.poll(() => named('Pause', 'last')).toBeDefined();
  await expect.poll(() => sent()?.consumed).toBe(100);
  await expect.poll(() => sent()?.received).toBe(true);
  await expect.poll(() => named('100% heard', 'first')).toBeDefined();
});

test('nobody who is blocked ends a recording, but a call that rings does, and the memo waits in its chat', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const [bob, mallory] = [await town.signIn('bob', allowed), await town.signIn('mallory', allowed)];
  await befriend(alice, 'bob');
  const { uri } = await befriend(alice, 'mallory');
  await alice.nuvra.saveContactByUser({ uri, tags: ['blocked'] }, alice.nuvra.lookupContact(uri));
  await canBeWoken(alice);
  await openChat(alice, 'bob');
  await record(alice, 200);
  await say(bob, alice.address, 'Are you there?');
  await expect.poll(() => alice.nuvra.state.contactMessages.length).toBe(1);
  dial(mallory, alice.address);
  await expect.poll(() => mallory.nuvra.state.terminatedReason).toBe('Busy');
  await alice.shows('Recording audio');

  dial(bob, alice.address);
  await answer(alice);
  await talk(alice, bob);
  bob.nuvra.hangupCall(bob.nuvra._idOnScreen(), 'user_hangup_call');
  await isAtRest(alice, bob);
  await openChat(alice, 'bob');
  await alice.shows('Audio recording ready');
  await press('Send voice message');
  await expect.poll(() => alice.nuvra.state.contactMessages.some(({ audio }) => audio)).toBe(true);
  await expect.poll(() => alice.text()).not.toContain('Audio recording ready');
});

test('a call in silence disturbs no recording, and is answered by calling back', async () => {
  const town = await openTown();
  const carol = await town.signIn('carol', { os: 'ios' });
  const bob = await town.signIn('bob', allowed);
  await befriend(carol, 'bob');
  await canBeWoken(carol);
  await carol.nuvra.setAccountSetting('privacy.dnd', true);
  await openChat(carol, 'bob');
  await record(carol, 200);
  dial(bob, carol.address);
  await expect.poll(() => bob.nuvra.state.currentCall?.state).toBe('ringing');
  await expect.poll(() => carol.nuvra.callKeeper!.countCalls).toBe(1);
  await new Promise((over) => setTimeout(over, 200));
  expect([carol.nuvra.activeCall, carol.phone.view().calls]).toEqual([null, []]);
  await carol.shows('Recording audio');
  await press('Stop recording');
  await carol.shows('Audio recording ready');
  await press('Send voice message');
  await expect.poll(() => carol.nuvra.state.contactMessages.some(({ audio }) => audio)).toBe(true);

  await press('Audio call');
  await talk(bob, carol);
  for (const { nuvra, phone } of [bob, carol])
    expect(phone.view().calls).toMatchObject([{ uuid: nuvra._idOnScreen(), state: 'active' }]);
  bob.nuvra.hangupCall(bob.nuvra._idOnScreen(), 'user_hangup_call');
  await isAtRest(bob, carol);
  expect([bob, carol].map(({ nuvra }) => nuvra.state.missedCalls)).toEqual([[], []]);
});
