import { expect, test } from 'vitest';
import { addressOf } from '../kit/people';
import { answer, dial, gets, iPhone, press } from './calling';
import type { PhoneInBrowser } from './openPhone';
import { openTown } from './openTown';
import { agreeToSeal, lock } from './sealing';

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
  await agreeToSeal(alice, bob);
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
