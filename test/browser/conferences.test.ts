import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { deploymentFor } from '../../scripts/deployment';
import { type Name, PASSWORD } from '../kit/people';
import { choose, isAtHome, signIn } from './atThePhone';
import { startNow } from './calling';
import type { PhoneInBrowser } from './openPhone';
import { type BrowserTown, openTown } from './openTown';

const TEA = 'tea@conference.alpha.test';
type Watched = typeof globalThis & { connections: RTCPeerConnection[] };

/** With all permissions, and watched: what it hears and sees of others. */
async function pickUp(town: BrowserTown, name: Name, os: 'android' | 'ios' = 'ios'): Promise<PhoneInBrowser> {
  const phone = await town.newPhone(name, { os });
  const needed = ['notifications', 'microphone', 'camera', 'bluetooth', 'phone-numbers', 'display-over-apps'] as const;
  for (const one of needed) await phone.controls.setPermission(one, 'granted');
  await watch(phone);
  await signIn(phone.app, name, PASSWORD);
  await isAtHome(phone.app, name);
  return phone;
}

const watch = (phone: PhoneInBrowser): Promise<void> =>
  phone.inApp(() => {
    const here = globalThis as Watched;
    here.connections = [];
    here.RTCPeerConnection = class extends RTCPeerConnection {
      constructor(configuration?: RTCConfiguration) {
        super(configuration);
        here.connections.push(this);
      }
    };
  });

const button = ({ app }: PhoneInBrowser, name: string): Locator => app.getByRole('button', { name, exact: true });
const press = (phone: PhoneInBrowser, name: string): Promise<void> => button(phone, name).click();

async function enter(phone: PhoneInBrowser, room: string, media: 'Audio' | 'Video'): Promise<void> {
  await choose(phone.app, 'Join conference...');
  const field = phone.app.getByLabel('Room name or dial-in number');
  await field.click();
  await field.fill(room);
  await press(phone, media);
  if (media === 'Video') await startNow(phone);
}

/** From how many people sound and pictures arrive right now. */
const received = (phone: PhoneInBrowser): Promise<{ heard: number; seen: number }> =>
  phone.inApp(async () => {
    const open = (globalThis as Watched).connections.filter(({ connectionState }) => connectionState === 'connected');
    const count = (kind: 'audio' | 'video', reports: RTCStatsReport[]): number[] =>
      reports.map((report) => {
        let sum = 0;
        report.forEach((entry) => {
          if (entry.type === 'inbound-rtp' && entry.kind === kind)
            sum += kind === 'audio' ? entry.totalAudioEnergy : entry.framesDecoded;
        });
        return sum;
      });
    const look = (): Promise<RTCStatsReport[]> => Promise.all(open.map((one) => one.getStats()));
    const before = await look();
    await new Promise((later) => setTimeout(later, 1200));
    const after = await look();
    const growing = (kind: 'audio' | 'video'): number => {
      const past = count(kind, before);
      // A muted microphone sends silence, which is not quite nothing.
      return count(kind, after).filter((now, place) => now - past[place]! > 0.001).length;
    };
    return { heard: growing('audio'), seen: growing('video') };
  });

const gets = (phone: PhoneInBrowser, people: { heard: number; seen: number }): Promise<void> =>
  expect.poll(() => received(phone), { timeout: 60_000 }).toEqual(people) as unknown as Promise<void>;

test('a room that went with the server is entered again, and who was muted and dark still is', async () => {
  const town = await openTown();
  const [alice, bob] = [await pickUp(town, 'alice'), await pickUp(town, 'bob')];
  for (const phone of [alice, bob]) await enter(phone, 'tea', 'Video');
  await gets(alice, { heard: 1, seen: 1 });
  await press(alice, 'Mute/unmute audio');
  await press(alice, 'Camera');
  await alice.app.getByRole('menuitem', { name: 'Stop video' }).click();
  await town.server.controls.goDown();
  await gets(alice, { heard: 0, seen: 0 });
  await town.server.controls.comeBack();
  await gets(alice, { heard: 1, seen: 1 });
  await gets(bob, { heard: 0, seen: 0 });
  const seats = await town.server.controls.roomReport(TEA);
  expect(seats.find(({ uri }) => uri.startsWith('alice'))).toMatchObject({ picture: 0 });
});

test('three people see and hear each other, and who closes the app is gone', async () => {
  const town = await openTown();
  const phones = await Promise.all((['alice', 'bob', 'carol'] as const).map((name) => pickUp(town, name)));
  const [alice, bob, carol] = phones as [PhoneInBrowser, PhoneInBrowser, PhoneInBrowser];
  for (const phone of phones) await enter(phone, 'tea', 'Video');
  for (const phone of phones) await gets(phone, { heard: 2, seen: 2 });
  await carol.reload();
  await expect.poll(async () => (await town.server.controls.roomReport(TEA)).length).toBe(2);
  for (const phone of [alice, bob]) await gets(phone, { heard: 1, seen: 1 });
});

test('whoever has the web address sits in the room without the app, and can do nothing else', async () => {
  const town = await openTown();
  const alice = await pickUp(town, 'alice');
  await enter(alice, 'tea', 'Video');
  await alice.app.getByRole('main', { name: 'Conference' }).waitFor();
  const browser = await alice.page.context().newPage();
  await browser.route('**/deployment.json', (route) => route.fulfill({ json: deploymentFor(town.server) }));
  await browser.addInitScript(() => {
    // Only some browsers have these.
    for (const name of ['MediaStreamTrackGenerator', 'MediaStreamTrackProcessor']) Reflect.deleteProperty(window, name);
  });
  await browser.goto(new URL('/conference/tea', alice.page.url()).href);
  await browser.getByLabel('Your name').fill('Mario');
  await browser.getByRole('button', { name: 'Join' }).click();
  const picture = browser.locator('figure', { hasText: 'alice' }).locator('video');
  await picture.waitFor();
  await press(alice, 'Camera');
  await alice.app.getByRole('menuitem', { name: 'Stop video' }).click();
  await picture.waitFor({ state: 'hidden' }); // and not a still of her
  await gets(alice, { heard: 1, seen: 1 });
  await alice.app.getByRole('button', { name: 'Switch to chat view' }).click();
  await alice.app.getByText(/^An anonymous guest joined at/).waitFor();
  await browser.getByRole('button', { name: 'Leave' }).click();
  await expect.poll(async () => (await town.server.controls.roomReport(TEA)).length).toBe(1);
});

test('who listens is asked about the camera once somebody is seen, and may watch unseen', async () => {
  const town = await openTown();
  const [alice, bob] = [await pickUp(town, 'alice'), await pickUp(town, 'bob')];
  for (const phone of [alice, bob]) await enter(phone, 'tea', 'Audio');
  for (const phone of [alice, bob]) await gets(phone, { heard: 1, seen: 0 });
  await press(bob, 'Switch to video view');
  await press(bob, 'Start video');
  await press(alice, 'View only');
  await gets(alice, { heard: 1, seen: 1 });
  await gets(bob, { heard: 1, seen: 0 });
});
