import { expect, test, vi } from 'vitest';
import { rowsOf } from '../src/foundation/database';
import { addressOf, befriend, openTown, PASSWORD, say } from './kit';
import { answer, canBeWoken, dial, isAtRest, ringsAt, talk } from './kit/calling';
import type { Handset } from './kit/Handset';

/** With whom the recordings on a phone were made, as its chats have it. */
async function recordingsOf({ nuvra }: Handset): Promise<unknown[]> {
  const rows = await nuvra.ExecuteQuery(
    `select from_uri, direction, metadata ->> 'call_recording' as recording, metadata ->> 'peaks' as peaks
     from messages where content_type = 'application/nuvra-file-transfer'`,
  );
  return rowsOf(rows).map(({ direction, from_uri, peaks, recording }) => [from_uri, direction, recording, peaks]);
}

const button = (name: string): HTMLElement | null =>
  document.querySelector(`:is(button, [role="menuitem"], [role="switch"])[aria-label="${name}"]`);
const isShown = (name: string, shown = true): Promise<void> =>
  expect.poll(() => button(name) !== null, { message: name }).toBe(shown);
const CONSENT = 'disclaimers.callRecording';
const press = async (name: string): Promise<void> => {
  await isShown(name);
  button(name)!.click();
};

async function recordedCall(caller: Handset, recorder: Handset): Promise<void> {
  await recorder.nuvra.setAccountSetting(CONSENT, true);
  await recorder.nuvra.setAccountSetting('rtp.enableAudioRecording', true);
  dial(caller, recorder.address);
  await answer(recorder);
  await talk(caller, recorder);
  await recorder.shows('Recording');
  caller.nuvra.hangupCall(caller.nuvra.state.currentCall!.id, 'user_hangup_call');
  await isAtRest(caller, recorder);
}

test('a recording lies in the chat with whom it was made, on all own devices and nowhere else', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice', { os: 'ios' });
  const bob = await town.signIn('bob', { os: 'ios' });
  const tablet = await town.signIn('bob', { phone: 'tablet' });
  await befriend(bob, 'alice');
  await befriend(tablet, 'alice');
  await recordedCall(alice, bob);
  const recording = [[alice.address, 'incoming', 1, '{"l":[10,20],"r":[30,40]}']];
  await expect.poll(() => recordingsOf(bob)).toEqual(recording);
  await expect.poll(() => recordingsOf(tablet)).toEqual(recording);
  expect(await recordingsOf(alice)).toEqual([]);
  // Somebody else's note moves nothing.
  const [{ msg_id }] = rowsOf(
    await tablet.nuvra.ExecuteQuery(`select msg_id from messages where content_type like '%file-transfer'`),
  ) as [{ msg_id: string }];
  const note = { action: 'call_recording', fileTransferId: msg_id, value: 'carol@alpha.test' };
  tablet.nuvra.handleMessageMetadata(alice.address, JSON.stringify(note), alice.address);
  expect(await recordingsOf(tablet)).toEqual(recording);
  const kept = `${bob.platform.files.documents}/${bob.address}/${bob.address}`;
  const all = { incoming: true, outgoing: true };
  await bob.nuvra.deleteMessages(bob.address, false, all);
  expect(await bob.platform.files.list(kept)).toHaveLength(1);
  await bob.nuvra.deleteMessages(alice.address, false, all);
  expect(await bob.platform.files.list(kept)).toEqual([]);
  const left = await bob.platform.files.list(bob.platform.files.documents);
  expect(left.filter(({ name }) => name.includes('recording'))).toEqual([]);
});

test('a recording is not among the notes of a new phone, however late that can open what is sealed', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const bob = await town.signIn('bob');
  await befriend(bob, 'alice');
  await recordedCall(alice, bob);
  const partiesOn = async (handset: Handset): Promise<string> => (await recordingsOf(handset)).join();
  await expect.poll(() => partiesOn(bob)).toContain(alice.address);

  const tablet = await town.newPhone('bob', { phone: 'tablet' });
  const { pgp } = tablet.platform;
  const open = pgp.decryptWithPassword.bind(pgp);
  vi.spyOn(pgp, 'decryptWithPassword').mockImplementation(async (...sealed) => {
    await expect.poll(() => tablet.nuvra.state.syncConversations).toBe(true);
    await new Promise((later) => setTimeout(later, 500)); // so that it comes after all that the journal has
    return open(...sealed);
  });
  await tablet.nuvra.handleSignIn(tablet.address, PASSWORD);
  await expect.poll(() => partiesOn(tablet)).toContain(alice.address);
});

test('whoever clears their notes on all devices leaves the recordings of calls to one that was off', async () => {
  const town = await openTown();
  const [bob, tablet] = [await town.signIn('bob'), await town.signIn('bob', { phone: 'tablet' })];
  tablet.close();
  const filePath = `${bob.platform.files.documents}/nuvra-call-recording-1.ogg`;
  await bob.platform.files.writeText(filePath, 'OggS');
  const about = { remoteUri: 'alice@alpha.test', remoteDisplayName: null, durationSec: 1, peaks: null };
  await bob.nuvra.saveCallRecording({ ...about, filePath });
  await say(bob, bob.address, 'milk', 'note');
  const waiting = async (): Promise<number> =>
    rowsOf(await bob.nuvra.ExecuteQuery('select 1 from messages where pending = 1')).length;
  await expect.poll(waiting).toBe(0);
  await bob.nuvra.deleteMessages(bob.address, true, { incoming: true, outgoing: true });
  await expect.poll(() => Object.keys(bob.nuvra.outgoingJournalEntries)).toEqual([]);
  await tablet.open();
  await expect.poll(() => recordingsOf(tablet)).toEqual([['alice@alpha.test', 'incoming', 1, null]]);
  expect(rowsOf(await tablet.nuvra.ExecuteQuery(`select 1 from messages where msg_id = 'note'`))).toEqual([]);
});

test('a recording that goes from another device with its chat does not come back among the notes there', async () => {
  const town = await openTown();
  const [bob, tablet] = [await town.signIn('bob'), await town.signIn('bob', { phone: 'tablet' })];
  const filePath = `${bob.platform.files.documents}/nuvra-call-recording-1.ogg`;
  await bob.platform.files.writeText(filePath, 'OggS');
  const about = { remoteUri: 'alice@alpha.test', remoteDisplayName: null, durationSec: 1, peaks: null };
  await bob.nuvra.saveCallRecording({ ...about, filePath });
  await expect.poll(() => recordingsOf(tablet)).toEqual([['alice@alpha.test', 'incoming', 1, null]]);
  await tablet.nuvra.deleteMessages('alice@alpha.test', false, { incoming: true, outgoing: true });
  await tablet.reopen();
  await tablet.registered();
  await expect.poll(() => tablet.nuvra.state.journalSyncActive).toBe(false);
  expect(await recordingsOf(tablet)).toEqual([]);
});

test('a recording for which the disk has no room elsewhere is kept where it is', async () => {
  const town = await openTown();
  const bob = await town.signIn('bob');
  await befriend(bob, 'alice');
  const { files } = bob.platform;
  const filePath = `${files.documents}/nuvra-call-recording-1.ogg`;
  await files.writeText(filePath, 'OggS');
  const isFull = async (): Promise<void> => {
    throw new Error('No space left');
  };
  Object.assign(files, { move: isFull, copy: isFull });
  const about = { remoteUri: 'alice@alpha.test', remoteDisplayName: null, durationSec: 1, peaks: null };
  await bob.nuvra.saveCallRecording({ ...about, filePath });
  await isAtRest(bob);
  expect(await recordingsOf(bob)).toEqual([['alice@alpha.test', 'incoming', 1, null]]);
  expect(await files.exists(filePath)).toBe(true);

  await bob.nuvra.saveCallRecording({ ...about, filePath: null });
  await bob.shows('The recording could not be saved');
});

test('where the phone records only the microphone, whoever is muted is not recorded either', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { os: 'ios' })];
  Object.assign(bob.platform, { callRecorder: null });
  await bob.nuvra.setAccountSetting('disclaimers.callRecording', true);
  await bob.nuvra.setAccountSetting('rtp.enableAudioRecording', true);
  const levels: number[] = [];
  bob.platform.recorder.onRecording(({ level }) => levels.push(level));
  dial(alice, bob.address);
  const { uuid } = await ringsAt(bob);
  bob.phone.answerCall(uuid);
  bob.phone.muteCall(uuid, true);
  await expect.poll(() => levels.length).toBeGreaterThan(1);
  expect(levels.filter(Number.isFinite)).toEqual([]);
  bob.phone.muteCall(uuid, false);
  await expect.poll(() => levels.at(-1)).toBe(-25);
  bob.phone.muteCall(uuid, true);
  await expect.poll(() => levels.at(-1)).toBe(-Infinity);
});

test('a folded phone shows that it records, however it is held, and a tap stops it', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await befriend(bob, 'alice');
  await bob.nuvra.setAccountSetting('disclaimers.callRecording', true);
  await bob.nuvra.setAccountSetting('rtp.enableAudioRecording', true);
  bob.phone.fold(true);
  dial(alice, bob.address);
  await answer(bob);
  await expect.poll(() => button('Recording')).not.toBeNull();
  bob.phone.resize({ width: 844, height: 390 });
  await expect.poll(() => button('Media info')).not.toBeNull();
  button('Recording')!.click();
  await expect.poll(() => recordingsOf(bob)).toMatchObject([[alice.address, 'incoming', 1, expect.anything()]]);
  expect(button('Recording')).toBeNull();
});

test('a call is recorded until it is over, whatever its user looks at meanwhile', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await befriend(bob, 'alice');
  await bob.nuvra.setAccountSetting('disclaimers.callRecording', true);
  await bob.nuvra.setAccountSetting('rtp.enableAudioRecording', true);
  dial(alice, bob.address);
  await answer(bob);
  await isShown('Recording');
  bob.nuvra.goBackToHomeFromCall();
  await isShown('Recording', false);
  bob.nuvra.goBackToCall();
  await isShown('Recording');
  bob.nuvra.goBackToHomeFromCall();
  alice.nuvra.hangupCall(alice.nuvra.state.currentCall!.id, 'user_hangup_call');
  await isAtRest(alice, bob);
  await expect.poll(() => recordingsOf(bob)).toHaveLength(1);
});

test.each<[string, (bob: Handset, caller: string) => Promise<void>]>([
  [
    'turns automatic recording off',
    async ({ nuvra }) => {
      nuvra.navigationBarRef.current!.turn('showPreferencesModal', true);
      for (const name of ['Expand advanced settings', 'Recording On']) await press(name);
    },
  ],
  [
    'turns it off for their caller',
    async ({ nuvra }, uri) => {
      const form = { uri, displayName: 'Alice', localProperties: { enableAudioRecording: false } };
      await nuvra.saveContactByUser(form, nuvra.lookupContact(uri));
    },
  ],
  ['takes back their consent', async ({ nuvra }) => void (await nuvra.setAccountSetting(CONSENT, false))],
])('whoever %s behind their call is not recorded any longer', async (_, turnOff) => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await befriend(bob, 'alice');
  await bob.nuvra.setAccountSetting(CONSENT, true);
  await bob.nuvra.setAccountSetting('rtp.enableAudioRecording', true);
  dial(alice, bob.address);
  await answer(bob);
  await isShown('Recording');
  bob.nuvra.goBackToHomeFromCall();
  await isShown('Recording', false);
  await turnOff(bob, alice.address);
  await expect.poll(() => recordingsOf(bob)).toHaveLength(1);
  expect(bob.nuvra.state.currentCall?.state).toBe('established');
});

/** Bob records all calls but Alice's. */
async function recordsAllButAlice(bob: Handset): Promise<void> {
  await befriend(bob, 'alice');
  await bob.nuvra.setAccountSetting(CONSENT, true);
  await bob.nuvra.setAccountSetting('rtp.enableAudioRecording', true);
  const form = { uri: addressOf('alice'), displayName: 'Alice', localProperties: { enableAudioRecording: false } };
  await bob.nuvra.saveContactByUser(form, bob.nuvra.lookupContact(addressOf('alice')));
}

test('the screen of a call knows who is never to be recorded before the answer leaves', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { os: 'ios' })];
  await recordsAllButAlice(bob);
  vi.spyOn(bob.nuvra, 'getLocalMedia').mockResolvedValue(undefined); // so that the answer stays
  dial(alice, bob.address);
  await expect.poll(() => bob.nuvra._followedState?.incomingCall).toBeTruthy(); // nobody answers at the first sound
  await answer(bob);
  await bob.shows('Record call');
});

test('whoever is never to be recorded is not, also when their call opens the app', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob', { permissions: 'granted' })];
  await recordsAllButAlice(bob);
  await canBeWoken(bob);
  bob.close();
  dial(alice, bob.address);
  await answer(bob);
  await bob.opens();
  await talk(alice, bob);
  alice.nuvra.hangupCall(alice.nuvra.state.currentCall!.id, 'user_hangup_call');
  await isAtRest(alice, bob);
  expect(await recordingsOf(bob)).toEqual([]);
});

test('a recording that was begun by hand goes on when a lost call is placed again', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await bob.nuvra.setAccountSetting(CONSENT, true);
  dial(bob, alice.address);
  await answer(alice);
  await talk(alice, bob);
  alice.nuvra.goBackToHomeFromCall(); // so that the only button is bob's
  await expect.poll(() => document.querySelectorAll('[aria-label="Record call"]').length).toBe(1);
  await press('Record call');
  await isShown('Recording');
  bob.nuvra.hangupCall(bob.nuvra.state.currentCall!.id, 'outgoing_connection_failed');
  await answer(alice);
  await talk(alice, bob);
  await bob.shows('Recording');
  bob.nuvra.hangupCall(bob.nuvra.state.currentCall!.id, 'user_hangup_call');
  await isAtRest(alice, bob);
  await expect.poll(() => recordingsOf(bob)).toHaveLength(2);
});

test('whoever stops the recording is not recorded again after a look at the picture', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await bob.nuvra.setAccountSetting(CONSENT, true);
  await bob.nuvra.setAccountSetting('rtp.enableAudioRecording', true);
  dial(bob, alice.address);
  await answer(alice);
  await talk(alice, bob);
  await press('Recording');
  const { pictures } = bob.nuvra._callOfTwo!;
  await pictures.openPreview();
  pictures.sendPreview();
  await expect.poll(() => document.querySelector('[aria-label="Self-view"]')).not.toBeNull();
  pictures.switchView();
  await bob.shows('Record call');
  bob.nuvra.hangupCall(bob.nuvra.state.currentCall!.id, 'user_hangup_call');
  await isAtRest(alice, bob);
  expect(await recordingsOf(bob)).toHaveLength(1);
});

async function recordRoom(): Promise<Handset> {
  const alice = await (await openTown()).signIn('alice');
  await alice.nuvra.setAccountSetting('disclaimers.conferenceRecording', true);
  void alice.nuvra.callKeepStartConference('tea@conference.alpha.test', { audio: true, video: false });
  await isShown('Leave conference');
  await press('Menu');
  await press('Record audio...');
  return alice;
}

test('a room is recorded until its user leaves it, whatever they look at meanwhile', async () => {
  const alice = await recordRoom();
  alice.nuvra.goBackToHomeFromConference();
  await isShown('Leave conference', false);
  alice.nuvra.goBackToCall();
  await isShown('Leave conference');
  await press('Menu');
  await isShown('Stop recording audio...');
  await press('Leave conference');
  await expect.poll(() => recordingsOf(alice)).toHaveLength(1);
});

test('whoever takes back their consent behind a room is not recorded any longer', async () => {
  const alice = await recordRoom();
  alice.nuvra.goBackToHomeFromConference();
  await alice.nuvra.setAccountSetting('disclaimers.conferenceRecording', false);
  await expect.poll(() => recordingsOf(alice)).toHaveLength(1);
  expect(alice.nuvra.state.currentCall?.state).toBe('established');
});
