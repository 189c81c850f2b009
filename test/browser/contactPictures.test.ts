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
  const echo = app.getByRole('button', { name: /Echo test/ }).first();
  /** At the top and at the bottom of the contact's picture in the list. */
  const colors = async (): Promise<string[]> => {
    const [picture] = await echo.locator('img').elementHandles();
    if (!picture) return [];
    return picture.evaluate((image) => {
      const pen = new OffscreenCanvas(96, 96).getContext('2d')!;
      pen.drawImage(image as HTMLImageElement, 0, 0);
      return [10, 85].map((y) => (pen.getImageData(48, y, 1, 1).data[0]! > 128 ? 'red' : 'blue'));
    });
  };

  await echo.click();
  await choose(app, 'Edit contact...');
  await app.getByRole('button', { name: 'Add picture' }).click();
  const photo = { name: 'photo.jpg', mimeType: 'image/jpeg', buffer: sidewaysPhoto() };
  await page.locator('.question input[type=file]').setInputFiles(photo);
  await app.getByText('New picture, saved with the contact').waitFor();
  await app.getByRole('button', { name: 'Save' }).click();
  await controls.pressBack();
  await expect.poll(colors).toEqual(['red', 'blue']);
  await reload();
  await expect.poll(colors).toEqual(['red', 'blue']);
});
