import { expect, test } from 'vitest';
import { photo, type Sender, twoInTheirChat } from './chatWithPictures';

const trip = [photo('#c62828'), photo('#2e7d32', 300, 400), photo('#1565c0')];

/** Over each other or side by side. */
async function columnsOf({ app }: Sender): Promise<number> {
  const boxes = await Promise.all(
    [1, 2, 3].map((number) => app.getByRole('button', { name: `Picture ${number}`, exact: true }).boundingBox()),
  );
  return new Set(boxes.map((box) => box && Math.round(box.x))).size;
}

/** Until then, its button may give way to the one that cancels the transfer. */
async function burstIsHere({ app }: Sender): Promise<void> {
  for (const number of [1, 2, 3]) {
    const tile = app.getByRole('button', { name: `Picture ${number}`, exact: true }).locator('..');
    await tile.locator('img').waitFor({ state: 'attached' });
  }
}

test('photos sent together are one grid, and with a word about them each stands alone', async () => {
  const [alice, bob] = await twoInTheirChat();
  await alice.sendPhotos(trip);
  await burstIsHere(bob);
  await expect.poll(() => columnsOf(bob)).toBe(2);
  await bob.button('Change grid').click();
  await expect.poll(() => columnsOf(bob)).toBe(1);
  await bob.button('Change grid').click();
  await expect.poll(() => columnsOf(bob)).toBe(2);

  await alice.sendPhotos(trip, 'Trip');
  await expect.poll(() => bob.app.getByText('Trip', { exact: true }).count()).toBe(3);
  expect(await bob.app.getByRole('img', { name: 'Photo' }).count()).toBe(3);
});
