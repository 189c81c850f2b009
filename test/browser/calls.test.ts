import { expect, test } from 'vitest';
import { addressOf } from '../kit/people';
import { choose, isAtHome } from './atThePhone';
import {
  type InCall,
  iPhone,
  android,
  button,
  press,
  dial,
  cardOn,
  answer,
  decline,
  received,
  gets,
  startNow,
  talk,
} from './calling';
import type { PhoneInBrowser } from './openPhone';
import { openTown } from './openTown';

const allIsClosed = async (phone: PhoneInBrowser): Promise<void> =>
  expect
    .poll(async () => (await phone.controls.view()).inUse)
    .toEqual({ camera: false, microphone: false }) as unknown as Promise<void>;

test('whoever presses "Audio" before their camera has opened is not seen until they want to see, and be seen', async () => {
  const town = await openTown();
  const [carol, bob] = [await android(town, 'carol'), await iPhone(town, 'bob')];
  await bob.inApp(() => {
    const { mediaDevices } = navigator;
    const open = mediaDevices.getUserMedia.bind(mediaDevices);
    mediaDevices.getUserMedia = async (wishes) => {
      if (wishes?.video) await new Promise((later) => setTimeout(later, 3000));
      return open(wishes);
    };
  });
  await carol.app.getByRole('searchbox').fill(addressOf('bob'));
  await press(carol, 'Video call');
  await startNow(carol);
  await answer(bob);
  await press(bob, 'Audio');
  await press(bob, 'Chat');
  await gets('sound', carol, bob);
  await gets('pictures', bob);
  const { pictures } = await received(carol);
  await new Promise((later) => setTimeout(later, 10_000));
  expect([pictures, (await received(carol)).pictures]).toEqual([0, 0]);
  await press(bob, 'Call in progress — tap to return');
  await press(bob, 'Switch to video view');
  await press(bob, 'Enable camera');
  await gets('pictures', carol);
});

test('two people talk, and the chat tells how long', async () => {
  const town = await openTown();
  const [alice, bob] = [await android(town, 'alice'), await iPhone(town, 'bob')];
  const start = Date.now();
  await alice.page.clock.setFixedTime(start); // on a busy computer all this takes longer
  await talk(alice, bob);
  await alice.page.clock.setFixedTime(start + 65_000);
  await press(bob, 'Hangup');
  await isAtHome(alice.app, 'alice');
  await alice.app.getByRole('searchbox').fill(addressOf('bob'));
  await press(alice, 'Chat');
  await alice.app.getByText(/ - outgoing audio call ended after 01:05/).waitFor();
  for (const phone of [alice, bob]) await allIsClosed(phone);
});

test('who accepts a second call leaves the first, without its end tone', async () => {
  const town = await openTown();
  const [alice, bob, carol] = [await android(town, 'alice'), await iPhone(town, 'bob'), await android(town, 'carol')];
  await talk(alice, bob);
  await dial(carol, addressOf('bob'));
  await answer(bob);
  await gets('sound', carol, bob);
  await isAtHome(alice.app, 'alice');
  expect(await bob.inApp(() => (globalThis as InCall).sounds)).not.toContain('hangup_tone.wav');
});

test('who adds a camera is seen, and the other one joins without showing anything', async () => {
  const town = await openTown();
  const [alice, bob] = [await android(town, 'alice'), await iPhone(town, 'bob')];
  await talk(alice, bob);
  await press(alice, 'Add video');
  await press(alice, 'Enable camera');
  await gets('pictures', bob);
  expect((await received(alice)).pictures).toBe(0);
  await press(alice, 'Hangup');
  for (const phone of [alice, bob]) await allIsClosed(phone);
});

test('a refused call reads "Busy", and nobody has missed anything', async () => {
  const town = await openTown();
  const [alice, bob] = [await android(town, 'alice'), await iPhone(town, 'bob')];
  await dial(alice, addressOf('bob'));
  await decline(bob);
  await alice.app.getByText('Busy').first().waitFor();
  await isAtHome(alice.app, 'alice');
  await bob.app.getByText('Calls').first().waitFor();
  expect(await bob.app.getByText('Missed').count()).toBe(0);
});

test('the echo test answers, and takes keys that the log does not tell', async () => {
  const town = await openTown();
  const alice = await android(town, 'alice');
  const log: string[] = [];
  alice.page.on('console', (line) => log.push(line.text()));
  await dial(alice, 'echo@alpha.test');
  await gets('sound', alice);
  await choose(alice.app, 'Dialpad...');
  for (const key of ['7', '9', '#']) await press(alice, key);
  await expect.poll(() => town.server.controls.digitsOf('echo@alpha.test')).toBe('79#');
  expect(log.filter((line) => /dtmf/i.test(line))).not.toEqual([]);
  expect(log.filter((line) => /dtmf/i.test(line) && /\b[79]\b|#/.test(line))).toEqual([]);
});

test('a call goes on while the server is gone, and its end arrives afterwards', async () => {
  const town = await openTown();
  const [alice, bob] = [await android(town, 'alice'), await iPhone(town, 'bob')];
  await talk(alice, bob);
  await town.server.controls.cutSockets();
  await gets('sound', alice, bob);
  await press(bob, 'Hangup');
  await isAtHome(alice.app, 'alice');
});

test('without a microphone nobody is called', async () => {
  const town = await openTown();
  const [alice, bob] = [await android(town, 'alice'), await iPhone(town, 'bob')];
  await alice.controls.setPermission('microphone', 'blocked');
  await alice.app.getByRole('searchbox').fill(addressOf('bob'));
  await press(alice, 'Audio call');
  await alice.app.getByText('Microphone permission denied').first().waitFor();
  await isAtHome(alice.app, 'alice');
  await alice.app.getByText('Open Nuvra App Permissions?').waitFor();
  expect(await cardOn(bob).count()).toBe(0);
});

test('the auto-dialer calls until its owner hangs up', async () => {
  const town = await openTown();
  const [alice, bob] = [await android(town, 'alice'), await iPhone(town, 'bob')];
  await choose(alice.app, 'Settings...', 'Preferences...');
  await press(alice, 'Expand advanced settings');
  await alice.app.getByText('Developer mode Off').click();
  await press(alice, 'Close');
  await alice.app.getByRole('searchbox').fill(addressOf('bob'));
  await press(alice, 'Chat');
  await choose(alice.app, 'Auto-dialer');
  await alice.app.getByRole('radio', { name: '5s' }).click();
  await press(alice, 'Start auto-dialer');
  await decline(bob);
  await decline(bob);
  await cardOn(bob).waitFor();
  await press(alice, 'Hangup');
  await cardOn(bob).waitFor({ state: 'detached' });
  await alice.page.waitForTimeout(7000); // the next call would come after 5 s
  expect(await cardOn(bob).count()).toBe(0);
});

test('two who enable their cameras in the same second see each other', async () => {
  const town = await openTown();
  const [alice, bob] = [await android(town, 'alice'), await iPhone(town, 'bob')];
  await talk(alice, bob);
  for (const phone of [alice, bob]) await press(phone, 'Add video');
  for (const phone of [alice, bob]) await button(phone, 'Enable camera').waitFor();
  await Promise.all([alice, bob].map((phone) => press(phone, 'Enable camera')));
  await gets('pictures', alice, bob);
});
