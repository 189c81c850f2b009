import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { addressOf, type Name, PASSWORD } from '../kit/people';
import { choose, isAtHome, signIn } from './atThePhone';
import { startNow } from './calling';
import type { PhoneInBrowser } from './openPhone';
import { type BrowserTown, openTown } from './openTown';

async function pickUp(town: BrowserTown, name: Name, os: 'android' | 'ios'): Promise<PhoneInBrowser> {
  // On a page that is larger than her phone, alice can turn it.
  const phone = await town.newPhone(name, { os, ...(name === 'alice' && { width: 1300, height: 960 }) });
  for (const one of [
    'microphone',
    'camera',
    'notifications',
    'bluetooth',
    'phone-numbers',
    'display-over-apps',
  ] as const)
    await phone.controls.setPermission(one, 'granted');
  await signIn(phone.app, name, PASSWORD);
  await isAtHome(phone.app, name);
  return phone;
}

const button = ({ app }: PhoneInBrowser, name: string): Locator => app.getByRole('button', { name, exact: true });
const press = (phone: PhoneInBrowser, name: string): Promise<void> => button(phone, name).click();
const picture = ({ app }: PhoneInBrowser): Locator => app.getByRole('img', { name: /^(Video|Shared screen)$/ });

/** They go by themselves. */
async function showControls(phone: PhoneInBrowser): Promise<void> {
  await button(phone, 'Hangup').waitFor({ state: 'detached' });
  await picture(phone).click({ position: { x: 60, y: 300 } });
  await button(phone, 'Hangup').waitFor();
}

/** Alice, with an Android phone, calls bob, who has an iPhone. */
async function inVideoCall(): Promise<{ alice: PhoneInBrowser; bob: PhoneInBrowser }> {
  const town = await openTown();
  const [alice, bob] = [await pickUp(town, 'alice', 'android'), await pickUp(town, 'bob', 'ios')];
  await alice.app.getByRole('searchbox').fill(addressOf('bob'));
  await press(alice, 'Video call');
  await startNow(alice);
  await bob.page
    .getByRole('alertdialog', { name: /^Incoming/ })
    .getByRole('button', { name: 'Answer' })
    .click();
  await press(bob, 'Video');
  await showControls(alice);
  return { alice, bob };
}

test('who points at a button of a shared screen hits it, also when the other phone is turned', async () => {
  const { alice, bob } = await inVideoCall();
  await press(alice, 'Camera');
  await alice.app.getByRole('menuitem', { name: 'Share screen' }).click();
  await alice.page.getByRole('button', { name: 'Start now' }).click();
  await press(bob, 'Remote pointer');

  /** Where it is in the picture that bob sees, and where alice's phone shows the marker: in fractions. */
  async function pointAtSmile(): Promise<{ wanted: number[]; shown: number[] }> {
    const { size } = await alice.controls.view();
    const target = await button(alice, 'Emoji').evaluate((smile) => {
      const { height, width, x, y } = smile.getBoundingClientRect();
      return { x: x + width / 2, y: y + height / 2 };
    });
    const [x, y] = [target.x / size.width, target.y / size.height];
    const shape = (): Promise<number> =>
      bob.app
        .locator('video')
        .first()
        .evaluate((video: HTMLVideoElement) => video.videoWidth / video.videoHeight);
    await expect.poll(shape).toBeCloseTo(size.width / size.height, 1);
    const view = (await picture(bob).boundingBox())!;
    const scale = Math.min(view.width / size.width, view.height / size.height);
    const [left, top] = [(view.width - size.width * scale) / 2, (view.height - size.height * scale) / 2];
    const before = (await alice.controls.view()).pointer;
    await picture(bob).click({ position: { x: left + x * size.width * scale, y: top + y * size.height * scale } });
    await expect.poll(async () => (await alice.controls.view()).pointer).not.toEqual(before);
    const { pointer } = await alice.controls.view();
    return { wanted: [x, y], shown: [pointer!.x, pointer!.y] };
  }
  const upright = await pointAtSmile();
  await alice.controls.rotate();
  const turned = await pointAtSmile();
  for (const { shown, wanted } of [upright, turned])
    for (const side of [0, 1]) expect(Math.abs(shown[side]! - wanted[side]!)).toBeLessThan(0.02);

  await alice.controls.home();
  await alice.page.getByRole('button', { name: 'Stop capturing the screen' }).click();
  await picture(alice).waitFor();
  await expect.poll(() => bob.app.getByRole('img', { name: 'Shared screen' }).count()).toBe(0);
});

test('a camera that freezes is told, then a face takes its place, until it comes again', async () => {
  const { alice, bob } = await inVideoCall();
  const face = alice.app.getByText('B', { exact: false }).filter({ hasText: /^BO$/ });
  await bob.controls.freezeCamera(true);
  await alice.app.getByText('Poor connection').waitFor();
  await face.waitFor();
  await bob.controls.freezeCamera(false);
  await face.waitFor({ state: 'detached' });
  await choose(alice.app, 'Hangup');
  await isAtHome(alice.app, 'alice');
});
