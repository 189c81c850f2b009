import { expect, onTestFinished, test, vi } from 'vitest';
import type { RoomVisit } from '../src/conference/visit/RoomVisit';
import { rowsOf } from '../src/foundation/database';
import type { ConferenceCall } from '../src/nuvrartc/types';
import { befriend, type Handset, openTown } from './kit';

const TEA = 'tea@conference.alpha.test';

const conferenceOf = ({ nuvra }: Handset): ConferenceCall => nuvra.state.currentCall as ConferenceCall;
const visitOf = ({ nuvra }: Handset): RoomVisit => nuvra._visit!;
const cameraOf = (handset: Handset): boolean | undefined => visitOf(handset).camera?.enabled;

async function enter(handset: Handset, video = false): Promise<void> {
  void handset.nuvra.callKeepStartConference(TEA, { audio: true, video, participants: [] });
  await expect.poll(() => handset.nuvra.state.currentCall?.state).toBe('established');
}

/** What the room's chat says, oldest first, without the time of day. */
const read = (texts: unknown[]): string[] => texts.map((text) => String(text).replace(/ at [\d:]+ [AP]M$/, ''));
const chatOf = (handset: Handset): string[] => read(visitOf(handset).chat.messages.map(({ text }) => text)).reverse();

test('whoever reads at home misses nothing in the room, and finds it once', async () => {
  const town = await openTown();
  const [alice, bob, carol] = [await town.signIn('alice'), await town.signIn('bob'), await town.signIn('carol')];
  await enter(alice);
  await enter(bob);
  alice.nuvra.goBackToHomeFromConference();
  await enter(carol);
  const said = ['joined', 'joined', 'ok', 'ok'];
  // In the same second, the same word: two messages all the same.
  for (const one of [bob, carol]) conferenceOf(one).sendMessage('ok');
  const short = (texts: string[]): string[] => texts.map((text) => text.split(' ').at(-1)!);
  await expect.poll(() => short(chatOf(alice))).toEqual(said);
  expect(visitOf(alice).chat.unread).toBe(2);
  for (let times = 0; times < 2; times += 1) {
    alice.nuvra.goBackToCall();
    alice.nuvra.goBackToHomeFromConference();
  }
  const stored = async (): Promise<string[]> => {
    const rows = await alice.nuvra.ExecuteQuery('select content from messages where ? in (from_uri, to_uri)', [TEA]);
    return short(read(rowsOf(rows).map(({ content }) => content))).sort();
  };
  await expect.poll(stored).toEqual(said);
});

test('whoever mistypes a room reads so at once, and keeps the chat that was opened meanwhile', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const carol = await befriend(alice, 'carol');
  const notices = vi.spyOn(alice.nuvra, 'postSystemNotification');
  const room = 'tea@conference.alhpa.test';
  void alice.nuvra.callKeepStartConference(room, { audio: true, video: false });
  alice.nuvra.selectContact(carol);
  await expect.poll(() => notices.mock.calls).toEqual([['No such room', { body: room }]]);
  expect(alice.nuvra.currentRoute).toBe('/ready');
  expect(alice.nuvra.state.selectedContact?.uri).toBe(carol.uri);
});

test('whoever waits in vain for a room, because there is no connection, reads so', async () => {
  const alice = await (await openTown()).signIn('alice');
  const notices = vi.spyOn(alice.nuvra, 'postSystemNotification');
  alice.loseNetwork();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  void alice.nuvra.callKeepStartConference(TEA, { audio: true, video: false });
  await vi.advanceTimersByTimeAsync(95_000);
  expect(notices.mock.calls).toEqual([['Call timeout', { body: TEA }]]);
  expect(alice.nuvra.currentRoute).toBe('/ready');
});

test('a room bears its own name, or that of the one person whom it was opened for in their chat', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const bob = await befriend(alice, 'bob');
  const contactWith = (participants: string[]): string | undefined => {
    alice.nuvra.selectContact(bob);
    void alice.nuvra.callKeepStartConference(TEA, { participants });
    const { callContact, outgoingCallUUID } = alice.nuvra.state;
    alice.nuvra.hangupCall(outgoingCallUUID, 'user_hangup_call');
    return callContact?.uri;
  };
  expect([contactWith([]), contactWith([bob.uri])]).toEqual([undefined, bob.uri]);
  await expect.poll(() => alice.nuvra.lookupContact(TEA)).not.toBeNull(); // the history knows it from here on
  expect([contactWith([]), contactWith([bob.uri])]).toEqual([TEA, bob.uri]);
});

test('the camera does what its user wants, and rests while the app is away', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await enter(alice);
  await enter(bob, true);
  const visit = visitOf(alice);
  expect([cameraOf(alice), cameraOf(bob)]).toEqual([false, true]);
  visit.lookAt('video');
  expect([visit.question, visit.view]).toEqual(['forOthers', 'audio']);
  visit.stayUnseen();
  expect([visit.question, visit.view, cameraOf(alice)]).toEqual([null, 'video', false]);
  const draw = vi.fn();
  visitOf(bob).watch(draw);
  visitOf(bob).camera!._switchCamera!();
  expect(draw).toHaveBeenCalledOnce(); // else what lies before him would stay mirrored
  for (const handset of [alice, bob]) handset.phone.home();
  await expect.poll(() => cameraOf(bob)).toBe(false);
  for (const handset of [alice, bob]) handset.phone.openApp();
  await expect.poll(() => cameraOf(bob)).toBe(true);
  expect(cameraOf(alice)).toBe(false);
});

test('whoever stops the video before the room is entered is not seen there', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  alice.nuvra.pendingConferenceSkipCountdown = true;
  const entering = enter(alice, true);
  await expect.poll(() => alice.nuvra.state.localMedia).not.toBeNull();
  alice.nuvra.state.localMedia!.getVideoTracks()[0]!.enabled = false; // as the preview does
  await entering;
  expect([cameraOf(alice), visitOf(alice).wantsCamera]).toEqual([false, false]);
});

test('whoever stops the video while the room opens, or opens once more, is not seen there', async () => {
  const alice = await (await openTown()).signIn('alice', { permissions: 'granted' });
  const press = async (name: string): Promise<void> => {
    const find = (): HTMLElement | null => document.querySelector(`[aria-label="${name}"]`);
    await expect.poll(find).not.toBeNull();
    find()!.click();
  };
  const isIn = (): unknown => expect.poll(() => alice.nuvra.state.currentCall?.state).toBe('established');
  alice.nuvra.pendingConferenceSkipCountdown = true;
  void alice.nuvra.callKeepStartConference(TEA, { audio: true, video: true, participants: [] });
  await expect.poll(() => alice.nuvra.state.currentCall).not.toBeNull();
  await press('Camera');
  await press('Stop video');
  await isIn();
  expect([cameraOf(alice), visitOf(alice).wantsCamera]).toEqual([false, false]);

  visitOf(alice).wantCamera(true);
  alice.nuvra.hangupCall(conferenceOf(alice).id, 'outgoing_connection_failed');
  await expect.poll(() => alice.nuvra.callOnScreen?.kind, { timeout: 10_000 }).toBe('starting');
  await press('Camera');
  await press('Stop video');
  await isIn();
  expect([cameraOf(alice), visitOf(alice).wantsCamera]).toEqual([false, false]);
});

test('only the pictures that somebody looks at are sent', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await enter(alice, true);
  await enter(bob, true);
  const isPaused = (): boolean | undefined => conferenceOf(alice).participants[0]?.videoPaused;
  await expect.poll(() => conferenceOf(alice).participants[0]?.state).toBe('established');
  await expect.poll(isPaused).toBe(false);
  alice.nuvra.goBackToHomeFromConference();
  await expect.poll(isPaused).toBe(true);
  alice.nuvra.goBackToCall();
  await expect.poll(isPaused).toBe(false);
  visitOf(alice).lookAt('audio');
  await expect.poll(isPaused).toBe(true);
});

test('what happens outside is read in the bar of the room, and lies over none of its buttons', async () => {
  const alice = await (await openTown()).signIn('alice');
  await enter(alice);
  await alice.shows('and alone'); // the notice stands in the bar for some seconds
  alice.nuvra.postSystemNotification('Not enough free space');
  await alice.shows('Not enough free space');
  const texts = [...document.querySelectorAll('*')].filter(
    ({ textContent }) => textContent === 'Not enough free space',
  );
  expect(texts.every((text) => text.closest('[role=banner], header'))).toBe(true);
});
