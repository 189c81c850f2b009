import type { Locator } from 'playwright';
import { addressOf, type Name } from '../kit/people';
import { choose, isAtHome } from './atThePhone';
import { button, press } from './calling';
import type { PhoneInBrowser } from './openPhone';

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

/** Their next call is sealed. */
export async function agreeToSeal(alice: PhoneInBrowser, bob: PhoneInBrowser): Promise<void> {
  await writeTo(alice, 'alice', 'bob');
  await writeTo(bob, 'bob', 'alice');
  for (const phone of [alice, bob]) await wantSealedCalls(phone);
}

export const lock = (phone: PhoneInBrowser): Locator => button(phone, '🔒 zRTP encrypted');
