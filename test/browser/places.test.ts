import type { FrameLocator, Locator } from 'playwright';
import { expect, test } from 'vitest';
import { type Name, PASSWORD } from '../kit/people';
import { isAtHome, signIn } from './atThePhone';
import type { PhoneInBrowser } from './openPhone';
import { type BrowserTown, openTown } from './openTown';

const button = (app: FrameLocator, name: string): Locator => app.getByRole('button', { name, exact: true });

async function atHome(town: BrowserTown, name: Name): Promise<PhoneInBrowser> {
  const phone = await town.newPhone(name);
  await phone.controls.setPosition({ latitude: 52.37, longitude: 4.9, accuracy: 5 });
  for (const permission of ['location', 'location-always'] as const)
    await phone.controls.setPermission(permission, 'granted');
  await signIn(phone.app, name, PASSWORD);
  await isAtHome(phone.app, name);
  return phone;
}

async function openChat({ app }: PhoneInBrowser, peer: string): Promise<void> {
  await app.getByRole('searchbox').fill(peer);
  await button(app, 'Chat').click();
  await app.getByRole('textbox', { name: 'Message' }).waitFor();
}

async function write({ app }: PhoneInBrowser, text: string): Promise<void> {
  const field = app.getByRole('textbox', { name: 'Message' });
  await field.fill(text);
  await field.press('Enter');
  await field.blur(); // while somebody types, the buttons above the chat make room
}

/** With a finger that stays down: from one place within it to another, as shares of its width. */
async function drag({ page }: PhoneInBrowser, thing: Locator, from: number, to: number): Promise<void> {
  await page.bringToFront();
  await thing.click({ trial: true }); // in view, at rest, and nothing over it
  const { height, width, x, y } = (await thing.boundingBox())!;
  await page.mouse.move(x + from * width, y + height / 2);
  await page.mouse.down();
  await page.mouse.move(x + to * width, y + height / 2, { steps: 5 });
  await page.mouse.up();
}

async function chooseForShare({ app }: PhoneInBrowser, choice: string): Promise<void> {
  await button(app, 'Message options').click();
  await app.getByText('More', { exact: true }).click();
  await app.getByText(choice, { exact: true }).click();
}

test('a walk on a map: where it is to begin, all pieces of the ground, and back along it with a finger', async () => {
  const town = await openTown();
  const [alice, bob] = await Promise.all([atHome(town, 'alice'), atHome(town, 'bob')]);
  await openChat(alice, 'bob');
  await openChat(bob, 'alice');
  await write(alice, 'Where are you?');
  await bob.app.getByText('Where are you?').first().waitFor();
  await write(bob, 'At home. You?');

  await alice.page.bringToFront();
  await button(alice.app, 'Share location').click();
  await button(alice.app, 'I agree and grant location permission').click();
  await alice.app.getByText('52.37000, 4.90000').waitFor();
  await drag(alice, alice.app.getByLabel('Where the share begins'), 0.3, 0.6);
  await alice.app.getByText(/moved \d+ m/).waitFor();
  await button(alice.app, 'Reset pin to my GPS location').click();
  await alice.app.getByRole('radio', { name: 'Until stopped' }).click();
  await button(alice.app, 'Share location').last().click();

  const map = bob.app.getByRole('group', { name: 'Shared location' });
  await map.getByText('AL', { exact: true }).waitFor();
  await alice.controls.setPosition({ latitude: 52.374, longitude: 4.9, accuracy: 5 });
  await chooseForShare(alice, 'Pause');
  await chooseForShare(alice, 'Resume'); // tells at once where she is
  await bob.app.getByText(/^Latest: .* 2 points$/).waitFor();
  await drag(bob, bob.app.getByRole('slider', { name: 'Point of the track' }), 0.99, 0.01);
  await bob.app.getByText(/point 1\/2$/).waitFor();

  for (let tap = 0; tap < 10; tap += 1) await button(bob.app, 'Pan right').click();
  const areLoaded = (): Promise<boolean> =>
    map.locator('img').evaluateAll((tiles) => tiles.every((tile) => (tile as HTMLImageElement).naturalWidth === 256));
  await expect.poll(areLoaded).toBe(true);
}, 120_000);
