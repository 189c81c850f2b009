import type { Locator } from 'playwright';
import { expect } from 'vitest';
import { addressOf, type Name, PASSWORD } from '../kit/people';
import { isAtHome, signIn } from './atThePhone';
import type { PhoneInBrowser } from './openPhone';
import type { BrowserTown } from './openTown';

export type InCall = typeof globalThis & { connections: RTCPeerConnection[]; sounds: string[] };

/** With all permissions, and watched: what it hears and sees of others, and which sounds the app plays. */
export async function pickUp(town: BrowserTown, name: Name, os: 'android' | 'ios'): Promise<PhoneInBrowser> {
  const phone = await town.newPhone(name, { os });
  for (const one of [
    'microphone',
    'camera',
    'bluetooth',
    'phone-numbers',
    'display-over-apps',
    'notifications',
  ] as const)
    await phone.controls.setPermission(one, 'granted');
  await phone.inApp(({ sounds }) => {
    const here = globalThis as InCall;
    here.connections = [];
    here.sounds = [];
    const { load } = sounds;
    sounds.load = (sound) => {
      here.sounds.push(sound);
      return load(sound);
    };
    here.RTCPeerConnection = class extends RTCPeerConnection {
      constructor(configuration?: RTCConfiguration) {
        super(configuration);
        here.connections.push(this);
      }
    };
  });
  await signIn(phone.app, name, PASSWORD);
  await isAtHome(phone.app, name);
  return phone;
}

/** Whoever is called has an iPhone: it rings without a push. */
export const iPhone = (town: BrowserTown, name: Name): Promise<PhoneInBrowser> => pickUp(town, name, 'ios');
export const android = (town: BrowserTown, name: Name): Promise<PhoneInBrowser> => pickUp(town, name, 'android');

export const button = ({ app }: PhoneInBrowser, name: string): Locator =>
  app.getByRole('button', { name, exact: true });
export const press = (phone: PhoneInBrowser, name: string): Promise<void> => button(phone, name).click();

export async function dial(phone: PhoneInBrowser, address: string): Promise<void> {
  await phone.app.getByRole('searchbox').fill(address);
  await press(phone, 'Audio call');
  await startNow(phone);
}

/** On a busy computer the countdown is faster than the finger. */
export async function startNow(phone: PhoneInBrowser): Promise<void> {
  const hasCalls = (): boolean => window.phone.controls.view().calls.length > 0;
  await Promise.any([press(phone, 'Start now'), phone.page.waitForFunction(hasCalls, null, { polling: 100 })]);
}

export const cardOn = ({ page }: PhoneInBrowser): Locator => page.getByRole('alertdialog', { name: /^Incoming/ });
/** The card slides in: behind another page, which is drawn once a second, it hardly comes to rest. */
async function pressOnCard(phone: PhoneInBrowser, name: string): Promise<void> {
  await phone.page.bringToFront();
  await cardOn(phone).getByRole('button', { name }).click();
}
export const answer = (phone: PhoneInBrowser): Promise<void> => pressOnCard(phone, 'Answer');
export const decline = (phone: PhoneInBrowser): Promise<void> => pressOnCard(phone, 'Decline');

/** Of the call that goes on: sound energy, seconds of sound, and pictures so far. */
export const received = ({ inApp }: PhoneInBrowser): Promise<{ sound: number; seconds: number; pictures: number }> =>
  inApp(async () => {
    const connection = (globalThis as InCall).connections.findLast(
      ({ connectionState }) => connectionState !== 'closed',
    );
    const sum = { sound: 0, seconds: 0, pictures: 0 };
    (await connection?.getStats())?.forEach((entry) => {
      if (entry.type !== 'inbound-rtp') return;
      sum.sound += entry.totalAudioEnergy ?? 0;
      sum.seconds += entry.totalSamplesDuration ?? 0;
      sum.pictures += entry.framesDecoded ?? 0;
    });
    return sum;
  });

export async function gets(what: 'sound' | 'pictures', ...phones: PhoneInBrowser[]): Promise<void> {
  for (const phone of phones) {
    const before = (await received(phone))[what];
    await expect.poll(async () => (await received(phone))[what]).toBeGreaterThan(before);
  }
}

export async function talk(alice: PhoneInBrowser, bob: PhoneInBrowser): Promise<void> {
  await dial(alice, addressOf('bob'));
  await answer(bob);
  await gets('sound', alice, bob);
}
