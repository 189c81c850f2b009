import { expect, test, vi } from 'vitest';
import type { MemoryTrack } from '../phone/memory/media/MemoryTrack';
import type { GuestCall, Progress } from '../src/guest/GuestCall';
import { type Handset, openTown, type Town } from './kit';
import { answer, isAtRest, notesOf, ringsAt, talk } from './kit/calling';

interface GuestOnTheLine {
  town: Town;
  alice: Handset;
  /** Dave has no phone: his page runs on one that does nothing else. */
  browser: Handset;
  call: GuestCall;
  seen: Progress[];
  /** All that his page has opened, oldest first. */
  microphones(): Promise<MediaStreamTrack>[];
}

async function daveTalksToAlice(): Promise<GuestOnTheLine> {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const browser = await town.signIn('bob');
  const { GuestCall } = await import('../src/guest/GuestCall');
  const open = vi.spyOn(browser.platform.webrtc!, 'getUserMedia');
  const microphones = (): Promise<MediaStreamTrack>[] =>
    open.mock.results.map(async ({ value }) => ((await value) as MediaStream).getAudioTracks()[0]!);
  const seen: Progress[] = [];
  const call = new GuestCall(alice.address, (progress) => seen.push(progress));
  await call.start('Dave');
  await answer(alice, 'Dave');
  await expect.poll(() => seen.at(-1)?.phase).toBe('talking');
  await expect.poll(() => alice.nuvra.state.currentCall?.state).toBe('established');
  return { town, alice, browser, call, seen, microphones };
}

test('a call from a browser without an account leaves a note with the name that was given', async () => {
  const { alice, call } = await daveTalksToAlice();
  call.hangUp();
  await isAtRest(alice);
  await expect.poll(() => notesOf(alice)).toEqual([expect.stringMatching(/^Call from "Dave" for \d\d:\d\d$/)]);
});

test('a guest whom nobody could ring in a room stays in the call', async () => {
  const { alice, seen } = await daveTalksToAlice();
  alice.nuvra.escalateToConference(['carol@alpha.test']);
  await talk(alice);
  expect(seen.at(-1)?.phase).toBe('talking');
});

test('whose headset is pulled out in a browser is heard by the next microphone, or reads that there is none', async () => {
  const { alice, browser, microphones, seen } = await daveTalksToAlice();
  const pullOut = async (): Promise<void> => ((await microphones().at(-1)) as unknown as MemoryTrack).end();
  await pullOut();
  await expect.poll(() => microphones().length).toBe(2);
  await talk(alice);
  expect(await microphones()[1]).toMatchObject({ enabled: true, readyState: 'live' });
  browser.phone.setPermission('microphone', 'blocked');
  await pullOut();
  await expect.poll(() => seen.at(-1)).toEqual({ phase: 'over', why: expect.stringContaining('microphone') as string });
});

test('the card of a caller without a name stays as it has rung', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice', { os: 'ios' });
  await town.signIn('bob'); // his phone plays the browser
  const { GuestCall } = await import('../src/guest/GuestCall');
  await new GuestCall(alice.address, () => undefined).start('');
  const { handle, name } = await ringsAt(alice);
  await answer(alice);
  await expect.poll(() => alice.nuvra.state.currentCall?.state).toBe('established');
  expect(name).not.toContain('@');
  expect(alice.phone.view().calls).toMatchObject([{ state: 'active', handle, name }]);
});

test('who calls from a browser and loses the line hears of the end when it is back', async () => {
  const { alice, seen, town } = await daveTalksToAlice();
  const { id, remoteIdentity } = alice.nuvra.state.currentCall!;
  await town.server.controls.cutSockets(remoteIdentity.uri);
  alice.nuvra.hangupCall(id, 'user_hangup_call');
  await expect.poll(() => seen.at(-1)?.phase).toBe('over');
});

test('who hangs up in a browser that has lost the line is gone as soon as it is back', async () => {
  const { alice, browser, call } = await daveTalksToAlice();
  browser.loseNetwork();
  call.hangUp();
  browser.regainNetwork();
  await isAtRest(alice);
});

test('who hangs up in a browser as the line is lost is gone as soon as it is back', async () => {
  const { alice, call, town } = await daveTalksToAlice();
  void town.server.controls.cutSockets(alice.nuvra.state.currentCall!.remoteIdentity.uri);
  call.hangUp(); // before the browser has noticed
  await isAtRest(alice);
});

test('who calls from a browser and stays away for a minute reads so, and is heard by nobody', async () => {
  const { browser, seen } = await daveTalksToAlice();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  browser.loseNetwork();
  await vi.advanceTimersByTimeAsync(59_000);
  expect(seen.at(-1)?.phase).toBe('talking');
  await vi.advanceTimersByTimeAsync(1000);
  expect(seen.at(-1)).toEqual({ phase: 'over', why: 'The connection was lost.' });
  expect(browser.phone.view().inUse.microphone).toBe(false);
});
