// @vitest-environment node
import { afterEach, expect, test } from 'vitest';
import { Sitter } from '../testing/Sitter';
import { ALICE, BOB, town } from '../testing/town';

const TEA = 'tea@conference.alpha.test';
const place = town();
const sitters: Sitter[] = [];
afterEach(async () => {
  for (const sitter of sitters.splice(0)) await sitter.go();
});

async function sit(name: string, room = TEA): Promise<Sitter> {
  const sitter = await Sitter.join(await place.signIn(name), room);
  sitters.push(sitter);
  return sitter;
}

test('who comes second finds the first, and both hear and see each other until one goes', async () => {
  const alice = await sit('alice');
  const bob = await sit('bob');
  const told = bob.client.events.map(({ event, data }) => ('state' in data ? data.state : event));
  expect(told.slice(0, 3)).toEqual(['progress', 'initial-publishers', 'accepted']);
  const [before] = await bob.hears('initial-publishers');
  const [joined] = await alice.hears('publishers-joined');
  expect([before!.publishers[0]!.uri, joined!.publishers[0]!.uri]).toEqual([ALICE, BOB]);

  const fromAlice = await bob.watch(before!.publishers[0]!.id);
  const fromBob = await alice.watch(joined!.publishers[0]!.id);
  await expect.poll(() => Math.min(fromAlice.audio, fromAlice.video, fromBob.audio, fromBob.video)).toBeGreaterThan(5);

  await bob.client.ask('videoroom-leave', bob.stay);
  expect((await alice.hears('publishers-left'))[0]!.publishers).toEqual([joined!.publishers[0]!.id]);
  expect(bob.state()).toBe('terminated');
});
