import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { addressOf, type Name } from '../kit/people';
import { choose, isAtHome } from './atThePhone';
import { answer, button, dial, gets, iPhone, press } from './calling';
import type { PhoneInBrowser } from './openPhone';
import { openTown } from './openTown';

/** Both have each other's key from then on. */
async function writeTo(phone: PhoneInBrowser, own: Name, other: Name): Promise<void> {
  const { app, controls, page } = phone;
  await page.bringToFront();
  await app.getByRole('searchbox').fill(addressOf(other));
  await press(phone, 'Chat');
  const field = app.getByRole('textbox', { name: 'Message' });
  await field.fill(`${own} says hello`);
  await field.press('Enter');
  await app.getByText(`${own} says hello`).first().waitFor();
  await controls.pressBack();
  await isAtHome(app, own);
}

async function wantSealedCalls({ app }: PhoneInBrowser): Promise<void> {
  await choose(app, 'Settings...', 'Preferences...');
  await app.getByRole('button', { name: 'Expand advanced settings' }).click();
  await app.getByLabel('Used for both audio and video calls.').getByRole('radio', { name: 'Enabled' }).click();
  await app.getByRole('button', { name: 'Close', exact: true }).click();
}

const lock = (phone: PhoneInBrowser): Locator => button(phone, '🔒 zRTP encrypted');

/** What the dialog shows to read aloud. */
async function signs(phone: PhoneInBrowser): Promise<string> {
  await lock(phone).click();
  const dialog = phone.app.getByRole('dialog').filter({ hasText: 'Verify zRTP encryption' });
  await dialog.waitFor();
  const text = await dialog.innerText();
  return /[A-Z2-7]{4}\n+\P{ASCII}+/u.exec(text)![0];
}

test('two people hear and see each other sealed, and read the same signs', { timeout: 400_000 }, async () => {
  const town = await openTown();
  const alice = await iPhone(town, 'alice');
  const bob = await iPhone(town, 'bob');
  await writeTo(alice, 'alice', 'bob');
  await writeTo(bob, 'bob', 'alice');
  for (const phone of [alice, bob]) await wantSealedCalls(phone);
  await dial(alice, addressOf('bob'));
  await answer(bob);
  await gets('sound', alice, bob);
  for (const phone of [alice, bob]) await lock(phone).waitFor();
  await gets('sound', alice, bob);
  expect(await signs(alice)).toBe(await signs(bob));
  for (const phone of [alice, bob]) {
    await press(phone, 'Confirm');
    await phone.app.getByText('Tap to verify').waitFor({ state: 'detached' });
  }
  await press(alice, 'Add video');
  await press(alice, 'Enable camera');
  await gets('pictures', bob);
  await lock(bob).waitFor();
});
