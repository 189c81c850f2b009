// @vitest-environment node
import { expect, test } from 'vitest';
import { MAX_FRAME_BYTES } from '../../src/nuvrartc/wire';
import { RawClient } from '../testing/RawClient';
import { BOB, town } from '../testing/town';

const place = town();

test('nonsense is refused, and everybody else is served on', async () => {
  const [alice, bob, mallory] = [await place.signIn('alice'), await place.signIn('bob'), await place.signIn('mallory')];
  const answers: string[] = [];
  mallory.socket.on('message', (data: Buffer) => answers.push(data.toString()));
  for (const frame of [
    'no JSON',
    'null',
    '[]',
    '{"transaction":"1","nuvrartc":"constructor"}',
    '{"transaction":"2"}',
  ]) {
    mallory.socket.send(frame);
  }
  mallory.socket.send('{"transaction":"3","nuvrartc":"account-send-message","account":"mallory@alpha.test"}');
  await expect.poll(() => answers.length).toBe(6);
  for (const answer of answers) expect(JSON.parse(answer)).toHaveProperty('error');

  mallory.socket.send('x'.repeat(MAX_FRAME_BYTES + 1));
  expect(await mallory.closed()).toBe(1009);

  await alice.say(BOB, 'hello');
  await bob.hears('incoming-message');
  await RawClient.signIn(place.server, 'mallory');
});
