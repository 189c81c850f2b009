import { expect, test } from 'vitest';
import type { Call } from '../src/nuvrartc/types';
import { befriend, type Handset, openTown } from './kit';
import { answer, canBeWoken, dial, isAtRest, ringsAt, talk } from './kit/calling';

const WAIT = { interval: 5 };
const allowed = { permissions: 'granted' } as const;
const named = (name: string, within: ParentNode = document): HTMLElement | null =>
  within.querySelector(`[aria-label="${name}"]`);
const backToCall = (): void => named('Call in progress — tap to return')!.click();
const callOf = ({ nuvra }: Handset): Call => nuvra.state.currentCall as Call;
/** Whether somebody else can see them: the camera that the call sends. */
const isSeen = (who: Handset): boolean =>
  callOf(who)
    .getSenders()
    .some(({ track }) => track?.kind === 'video' && track.enabled && track.readyState === 'live');

/** As some phones do. */
function openSlowly({ platform }: Handset, ms: number): void {
  const engine = platform.webrtc!;
  const open = engine.getUserMedia.bind(engine);
  engine.getUserMedia = async (wishes) => {
    await new Promise((ready) => setTimeout(ready, ms));
    return open(wishes);
  };
}

test('whoever accepts a video call and goes back at once is heard, and is seen only when they want it', async () => {
  const town = await openTown();
  const [alice, carol] = [await town.signIn('alice', allowed), await town.signIn('carol', allowed)];
  await befriend(carol, 'alice');
  await canBeWoken(carol);
  openSlowly(carol, 500);
  dial(alice, carol.address, { video: true });
  carol.phone.answerCall((await ringsAt(carol)).uuid, 'video');
  await expect.poll(() => carol.nuvra.callOnScreen?.kind, WAIT).toBe('answering');
  carol.nuvra.goBackToHomeFromCall();
  await talk(alice, carol);
  expect([isSeen(alice), isSeen(carol)]).toEqual([true, false]);
  backToCall();
  await expect.poll(() => named('Answer with video?'), WAIT).not.toBeNull();
  named('Video', named('Answer with video?')!)!.click();
  await expect.poll(() => isSeen(carol), WAIT).toBe(true);
});

test('whoever presses "Audio" before the camera has opened is not seen, nor is anybody whose phone is locked', async () => {
  const town = await openTown();
  const [alice, carol] = [await town.signIn('alice', allowed), await town.signIn('carol', allowed)];
  await befriend(carol, 'alice');
  await canBeWoken(carol);
  openSlowly(carol, 1000);
  dial(alice, carol.address, { video: true });
  carol.phone.answerCall((await ringsAt(carol)).uuid, 'video');
  await expect.poll(() => named('Answer with video?'), WAIT).not.toBeNull();
  expect(carol.phone.view().inUse.camera).toBe(false);
  named('Audio', named('Answer with video?')!)!.click();
  await talk(alice, carol);
  expect([isSeen(alice), isSeen(carol)]).toEqual([true, false]);
  alice.phone.lock();
  await expect.poll(() => isSeen(alice), WAIT).toBe(false);
  alice.phone.unlock();
  alice.phone.openApp();
  await expect.poll(() => isSeen(alice), WAIT).toBe(true);
  expect(isSeen(carol)).toBe(false);
});

test('whoever calls somebody else while their answer is still on its way leaves nobody waiting', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice', allowed);
  const [bob, carol] = [await town.signIn('bob', allowed), await town.signIn('carol', allowed)];
  await canBeWoken(bob);
  await canBeWoken(carol);
  openSlowly(bob, 1000);
  dial(alice, bob.address, { video: true });
  bob.phone.answerCall((await ringsAt(bob)).uuid, 'video');
  await expect.poll(() => bob.nuvra.callOnScreen?.kind, WAIT).toBe('answering');
  bob.nuvra.goBackToHomeFromCall();
  dial(bob, carol.address);
  await isAtRest(alice);
  await answer(carol);
  await talk(bob, carol);
  expect(bob.phone.view().calls).toHaveLength(1);
});

test('whoever reads a chat while the phone rings elsewhere is not seen by somebody who answers with sound alone', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice', allowed), await town.signIn('bob', allowed)];
  await befriend(alice, 'carol');
  await befriend(bob, 'alice');
  await canBeWoken(bob);
  dial(alice, bob.address, { video: true });
  const { uuid } = await ringsAt(bob);
  alice.nuvra.goBackToHome();
  alice.nuvra.selectChatContact('carol@alpha.test');
  await alice.shows('Ringing…');
  expect(alice.phone.view().inUse.camera).toBe(true);
  bob.phone.answerCall(uuid, 'audio');
  await talk(alice, bob);
  await expect.poll(() => alice.phone.view().inUse, WAIT).toEqual({ camera: false, microphone: true });
  backToCall();
  await alice.shows('Record call');
  alice.nuvra.hangupCall(callOf(alice).id, 'user_hangup_call');
  await isAtRest(alice, bob);
});

test('only whoever is ticked during a call can be taken from it into a room', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice', { ...allowed, os: 'ios' }), await town.signIn('bob', allowed)];
  const selectedContacts = ['carol@alpha.test', 'mallory@alpha.test'];
  const isOffered = (): boolean => document.body.textContent.includes('Move call to conference');
  /** On the home screen behind the call. */
  const tick = async (more: object = {}): Promise<void> => {
    bob.nuvra.goBackToHome();
    await expect.poll(() => bob.text(), WAIT).not.toContain('Record call');
    bob.nuvra.setState({ selectedContacts, ...more });
    bob.nuvra.goBackToCall();
    await bob.shows('Record call');
  };
  bob.nuvra.enterContactSelectModeAll(selectedContacts); // to merge them
  dial(bob, alice.address);
  await answer(alice);
  await talk(alice, bob);
  expect(isOffered()).toBe(false);
  await tick({ forwardContent: [{}] }); // they are to get a message
  expect(isOffered()).toBe(false);
  await tick({ forwardContent: [] });
  expect(isOffered()).toBe(true);
});

test.each(['before', 'during'])('photos picked %s a call wait in their chat until it is over', async (when) => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice', allowed), await town.signIn('bob', allowed)];
  await befriend(alice, 'bob');
  await canBeWoken(alice);
  const openChat = (): Promise<void> => alice.nuvra.createChatContact('bob');
  await openChat();
  await expect.poll(() => named('Attach photos or videos'), WAIT).not.toBeNull();
  named('Attach photos or videos')!.click();
  const photo = { name: 'sea.jpg', type: 'image/jpeg', content: new Uint8Array(3) };
  const library = await alice.phone.whenAsked('library');
  const pick = (): void => alice.phone.answer(library, [photo]);
  if (when === 'before') {
    pick();
    await expect.poll(() => named('Discard files'), WAIT).not.toBeNull();
  }

  dial(bob, alice.address);
  await answer(alice);
  await talk(alice, bob);
  expect(named('Discard files')).toBeNull();
  if (when === 'during') pick();
  bob.nuvra.hangupCall(bob.nuvra._idOnScreen(), 'user_hangup_call');
  await isAtRest(alice, bob);
  await openChat();
  await expect.poll(() => named('Discard files'), WAIT).not.toBeNull();
  named('Send')!.click();
  await expect.poll(() => alice.nuvra.state.contactMessages.some(({ image }) => image), WAIT).toBe(true);
});
