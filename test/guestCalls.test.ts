import { expect, test } from 'vitest';
import type { GuestCall, Progress } from '../src/guest/GuestCall';
import { type Handset, openTown, type Town } from './kit';
import { answer, isAtRest, notesOf } from './kit/calling';

interface GuestOnTheLine {
  alice: Handset;
  town: Town;
  call: GuestCall;
  seen: Progress[];
}

async function daveTalksToAlice(): Promise<GuestOnTheLine> {
  const town = await openTown();
  const alice = await town.signIn('alice');
  await town.signIn('bob'); // a run of its own, which the page can have
  const { GuestCall } = await import('../src/guest/GuestCall');
  const seen: Progress[] = [];
  const call = new GuestCall(alice.address, (progress) => seen.push(progress));
  await call.start('Dave');
  await answer(alice, 'Dave');
  await expect.poll(() => seen.at(-1)?.phase).toBe('talking');
  await expect.poll(() => alice.nuvra.state.currentCall?.state).toBe('established');
  return { alice, town, call, seen };
}

test('a call from a browser without an account leaves a note with the name that was given', async () => {
  const { alice, call } = await daveTalksToAlice();
  call.hangUp();
  await isAtRest(alice);
  await expect.poll(() => notesOf(alice)).toEqual([expect.stringMatching(/^Call from "Dave" for \d\d:\d\d$/)]);
});

test('who calls from a browser and loses the line hears of the end when it is back', async () => {
  const { alice, seen, town } = await daveTalksToAlice();
  const { id, remoteIdentity } = alice.nuvra.state.currentCall!;
  await town.server.controls.cutSockets(remoteIdentity.uri);
  alice.nuvra.hangupCall(id, 'user_hangup_call');
  await expect.poll(() => seen.at(-1)?.phase).toBe('over');
});
