import { encode } from 'jpeg-js';
import { expect, test } from 'vitest';
import { choose } from './atThePhone';
import { openTown } from './openTown';

/** Red on the left, and a note of the camera that it was held on its side. */
function sidewaysPhoto(): Buffer {
  const data = Uint8Array.from({ length: 400 * 300 * 4 }, (_, at) => {
    const isLeft = Math.floor(at / 4) % 400 < 200;
    return [isLeft ? 220 : 30, 40, isLeft ? 30 : 220, 255][at % 4]!;
  });
  const exifBuffer = Uint8Array.from([0, 0x49, 0x49, 42, 0, 8, 0, 0, 0, 1, 0, 0x12, 1, 3, 0, 1, 0, 0, 0, 6, 0, 0, 0]);
  return encode({ width: 400, height: 300, data, exifBuffer } as never, 90).data;
}

test('a photo that was taken sideways stands upright in the list, also after the next start', async () => {
  const { app, controls, page, reload } = await (await openTown({ addressBook: true })).signIn('alice');
  await controls.setPermission('notifications', 'blocked');
  await app
    .getByRole('button', { name: /Echo test/ })
    .first()
    .click();
  await choose(app, 'Edit contact...');
  await app.getByRole('button', { name: 'Add picture' }).click();
  const photo = { name: 'photo.jpg', mimeType: 'image/jpeg', buffer: sidewaysPhoto() };
  await page.locator('.question input[type=file]').setInputFiles(photo);
  await app.getByText('New picture, saved with the contact').waitFor();
  await app.getByRole('button', { name: 'Save' }).click();
  await reload();

  const face = app
    .getByRole('button', { name: /Echo test/ })
    .first()
    .locator('img')
    .last();
  const colors = (): Promise<string[]> =>
    face.evaluate((picture: HTMLImageElement) => {
      const pen = new OffscreenCanvas(96, 96).getContext('2d')!;
      pen.drawImage(picture, 0, 0);
      return [10, 85].map((y) => (pen.getImageData(48, y, 1, 1).data[0]! > 128 ? 'red' : 'blue'));
    });
  await expect.poll(colors).toEqual(['red', 'blue']);
});
