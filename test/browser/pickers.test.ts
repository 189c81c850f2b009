import { expect, test } from 'vitest';
import { openPhone } from './openPhone';

test('a picked photo comes in the measures that the app wants', async () => {
  const alice = await openPhone('alice');
  const picking = alice.inApp(({ pickers }) =>
    pickers.library({ mediaType: 'photo', maxWidth: 512, maxHeight: 512, quality: 0.9, includeBase64: true }),
  );
  await alice.page.evaluate(async () => {
    const { whenAsked, answer } = window.phone.controls;
    const canvas = new OffscreenCanvas(1000, 2000);
    canvas.getContext('2d')!.fillRect(0, 0, 10, 10);
    const content = await canvas.convertToBlob({ type: 'image/jpeg' });
    answer(await whenAsked('library'), [{ name: 'portrait.jpg', type: 'image/jpeg', content }]);
  });
  const [photo] = (await picking).assets!;
  expect(photo).toMatchObject({ fileName: 'portrait.jpg', type: 'image/jpeg', width: 256, height: 512 });
  const size = await alice.inApp(({ images }, uri) => images.size(uri), photo!.uri);
  expect(size).toEqual({ width: 256, height: 512 });
  expect(photo!.fileSize).toBe(Buffer.from(photo!.base64!, 'base64').length);
});

test('a video shows a still of itself before it is played', async () => {
  const alice = await openPhone('alice');
  const seen = await alice.inApp(async ({ files, images, modules }) => {
    const canvas = document.createElement('canvas');
    Object.assign(canvas, { width: 320, height: 180 });
    const pen = canvas.getContext('2d')!;
    const recorder = new MediaRecorder(canvas.captureStream(25), { mimeType: 'video/webm' });
    const parts: Blob[] = [];
    recorder.ondataavailable = ({ data }) => data.size > 0 && parts.push(data);
    const stopped = new Promise((over) => recorder.addEventListener('stop', over));
    recorder.start(100);
    // A busy computer takes its time until the recorder sees the first frame.
    for (let frame = 0; parts.length === 0; frame++) {
      pen.fillStyle = frame % 2 ? '#f00' : '#00f';
      pen.fillRect(0, 0, 320, 180);
      await new Promise(requestAnimationFrame);
    }
    recorder.stop();
    await stopped;
    const video = `${files.documents}/video.webm`;
    await files.writeBytes(video, new Uint8Array(await new Blob(parts).arrayBuffer()));
    const { extract } = modules.ThumbnailServiceModule!;
    return {
      still: await images.size(await extract(video, 1000, 160, 160, 'jpeg')),
      broken: await extract(`${files.documents}/none`, 1000, 160, 160, 'jpeg').catch((error: Error) => error.message),
    };
  });
  expect(seen).toEqual({ still: { width: 160, height: 90 }, broken: expect.stringContaining('No such file') });
});

test('a film that was stopped at once is not handed on, and the camera stays open', async () => {
  const alice = await openPhone('alice');
  const filmed = alice.inApp(({ pickers }) =>
    pickers.camera({ mediaType: 'video' }).then(({ assets }) => assets?.length),
  );
  const press = (name: string): Promise<void> => alice.page.getByRole('button', { name, exact: true }).click();
  // Both taps in one moment: on a busy computer, a picture would come between two of the browser's own.
  await alice.page.getByRole('button', { name: 'Film', exact: true }).evaluate((button: HTMLElement) => {
    button.click();
    button.click();
  });
  await press('Film');
  await alice.page.waitForTimeout(1000);
  await press('Stop filming');
  expect(await filmed).toBe(1);
});

test('whoever lets the phone read a file that is no picture is told that there is no code in it', async () => {
  const { inApp, page } = await openPhone('alice');
  const scanned = inApp(({ qr }) => qr.scan(new AbortController().signal));
  const sheet = page.getByRole('dialog', { name: 'Scan a QR code' });
  const file = { name: 'broken.png', mimeType: 'image/png', buffer: Buffer.from('no picture') };
  await sheet.locator('input[type=file]').setInputFiles(file);
  await sheet.getByText('No code in that picture.').waitFor();
  await sheet.getByRole('button', { name: 'Cancel' }).click();
  expect(await scanned).toBeNull();
});
