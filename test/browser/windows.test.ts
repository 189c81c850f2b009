import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { addressOf, type Name, PASSWORD } from '../kit/people';
import { choose, hasSettled, isAtHome, signIn } from './atThePhone';
import { answer, button, press, startNow } from './calling';
import type { PhoneInBrowser } from './openPhone';
import { type BrowserTown, openTown } from './openTown';
import { agreeToSeal, lock } from './sealing';

/** On a page that is larger than the phone, so that the phone can be turned and grow. */
async function signedIn(town: BrowserTown, name: Name, os: 'android' | 'ios' = 'android'): Promise<PhoneInBrowser> {
  const phone = await town.newPhone(name, { os, width: 1500, height: 1150 });
  for (const permission of ['microphone', 'camera', 'bluetooth', 'phone-numbers', 'display-over-apps'] as const)
    await phone.controls.setPermission(permission, 'granted');
  await signIn(phone.app, name, PASSWORD);
  await isAtHome(phone.app, name);
  return phone;
}

/** Nothing lies over its edges, and none of them is out of sight. */
const isWhole = (thing: Locator, above: number): Promise<boolean> =>
  thing.evaluate((element, floor) => {
    const { bottom, height, left, right, top, width } = element.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    const edges: [number, number][] = [
      [x, top + 4],
      [x, bottom - 4],
      [left + 4, y],
      [right - 4, y],
    ];
    return bottom <= floor && edges.every((edge) => element.contains(document.elementFromPoint(...edge)));
  }, above);

test('whoever writes on a phone on its side sees the whole field, and the buttons', async () => {
  const town = await openTown();
  const { app, controls } = await signedIn(town, 'alice');
  await hasSettled(app);
  const dialogs: [entries: string[], field: string, buttons: string[]][] = [
    [['Join conference...'], 'Room name or dial-in number', ['Audio', 'Video']],
    [['Settings...', 'My account...'], 'Email', ['Cancel', 'Save']],
    [['Add contact...'], 'Enter SIP address', ['Cancel', 'Save']],
  ];
  for (const [width, height] of [
    [640, 360],
    [844, 390],
  ] as const) {
    await controls.resize({ width, height });
    for (const [entries, label, names] of dialogs) {
      await choose(app, ...entries);
      const dialog = app.getByRole('dialog').last();
      const field = dialog.getByLabel(label);
      await field.focus();
      await controls.showKeyboard();
      const { keyboard } = await controls.view();
      const parts = [field, ...names.map((name) => dialog.getByRole('button', { name, exact: true }))];
      for (const part of parts)
        await expect.poll(() => isWhole(part, keyboard!.top), { message: `${entries.at(-1)} at ${width}` }).toBe(true);
      await controls.hideKeyboard();
      await controls.pressBack();
      await dialog.waitFor({ state: 'detached' });
    }
  }
});

test('the field in which one signs in stays above the keyboard', async () => {
  const { app, controls } = await (await openTown()).newPhone('alice', { width: 1500, height: 1150 });
  const field = app.getByLabel('SIP address');
  await field.focus();
  for (const [width, height] of [
    [360, 640],
    [640, 360],
  ] as const) {
    await controls.resize({ width, height });
    await controls.showKeyboard();
    const { keyboard } = await controls.view();
    await expect.poll(() => isWhole(field, keyboard!.top), { message: `at ${width}` }).toBe(true);
  }
});

type Box = { left: number; top: number; right: number; bottom: number };

/** The names of those that lie over one another. */
async function overlapping(things: Record<string, Locator>): Promise<string[]> {
  const boxes = await Promise.all(
    Object.entries(things).map(async ([name, thing]): Promise<[string, Box]> => {
      const { bottom, left, right, top } = await thing.evaluate((element) => element.getBoundingClientRect());
      return [name, { bottom, left, right, top }];
    }),
  );
  const touch = (one: Box, other: Box): boolean =>
    one.left < other.right && other.left < one.right && one.top < other.bottom && other.top < one.bottom;
  return boxes.flatMap(([name, box], place) =>
    boxes.slice(place + 1).flatMap(([other, next]) => (touch(box, next) ? [`${name} and ${other}`] : [])),
  );
}

test('in a sealed video call nothing lies over name, news, figures, lock or buttons', {
  timeout: 400_000,
}, async () => {
  const town = await openTown();
  const [alice, bob] = [await signedIn(town, 'alice'), await signedIn(town, 'bob', 'ios')];
  await agreeToSeal(alice, bob);
  const { app, controls, page } = alice;
  await page.bringToFront();
  await app.getByRole('searchbox').fill(addressOf('bob'));
  await press(alice, 'Video call');
  await startNow(alice);
  await answer(bob);
  await press(bob, 'Video');
  await press(alice, 'Show bandwidth');
  const [figures, buttons] = [button(alice, 'Hide bandwidth'), app.getByRole('toolbar', { name: 'Call', exact: true })];
  await buttons.waitFor({ state: 'detached' }); // they go by themselves, and stay once a tap has brought them back
  await app.getByRole('img', { name: 'Video', exact: true }).click();
  await buttons.waitFor();
  async function inEveryWindow(things: Record<string, Locator>): Promise<void> {
    for (const [width, height] of [
      [390, 844],
      [640, 360],
      [1024, 768],
    ] as const) {
      await controls.resize({ width, height });
      const all = { figures, buttons, lock: lock(alice), ...things };
      await expect.poll(() => overlapping(all), { message: `at ${width}` }).toEqual([]);
    }
  }
  await bob.controls.freezeCamera(true);
  const news = app.getByRole('status').filter({ hasText: 'Poor connection' });
  await news.waitFor();
  await inEveryWindow({ news });
  const name = app.getByText('Bob', { exact: true }).first(); // the next one is in the bar
  await app.getByText('BO', { exact: true }).waitFor();
  await inEveryWindow({ name });
});
