import { expect, test } from 'vitest';
import type { Progress } from '../src/guest/GuestCall';
import { openTown } from './kit';
import { answer, isAtRest, notesOf } from './kit/calling';

test('a call from a browser without an account leaves a note with the name that was given', async () => {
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
  call.hangUp();
  await isAtRest(alice);
  await expect.poll(() => notesOf(alice)).toEqual([expect.stringMatching(/^Call from "Dave" for \d\d:\d\d$/)]);
});
