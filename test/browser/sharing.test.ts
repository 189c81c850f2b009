import { expect, test } from 'vitest';
import { addressOf } from '../kit/people';
import { hasSettled, openFromList } from './atThePhone';
import type { PhoneInBrowser } from './openPhone';
import { openTown } from './openTown';

const [ALICE, BOB] = [addressOf('alice'), addressOf('bob')];

/** From another app on the phone: as large as a camera makes it, and with the place where it was taken. */
async function sharePhoto({ page }: PhoneInBrowser, name: string): Promise<void> {
  await page.evaluate(async (fileName) => {
    const canvas = new OffscreenCanvas(4000, 3000);
    canvas.getContext('2d')!.fillRect(0, 0, 2000, 100);
    const drawn = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer());
    const place = new TextEncoder().encode('Exif\0\0 GPS 52.37 N 4.90 E');
    const marker = Uint8Array.of(0xff, 0xe1, 0, place.length + 2); // a block of metadata and its length
    const content = new Blob([drawn.subarray(0, 2), marker, place, drawn.subarray(2)]);
    await window.phone.controls.shareIntoApp({ files: [{ name: fileName, type: 'image/jpeg', content }] });
  }, name);
}

test('a photo that is shared arrives small, sealed on its way, and does not tell where it was taken', async () => {
  const { server, signIn } = await openTown();
  const [alice, bob] = await Promise.all([signIn('alice'), signIn('bob')]);
  for (const [sender, receiver] of [
    [BOB, ALICE],
    [ALICE, BOB],
  ] as const) {
    await server.controls.injectMessage({ sender, receiver, contentType: 'text/plain', content: 'Hello you' });
  }
  await openFromList(bob.app, 'Hello you');
  await bob.app.getByPlaceholder('Type a message...').waitFor();
  await hasSettled(alice.app);
  await alice.app.getByText('Hello you').first().waitFor();

  await sharePhoto(alice, 'holiday.jpg');
  await alice.app.getByRole('button', { name: /^Bob/ }).click();
  await alice.app.getByRole('button', { name: 'Share with selected contacts' }).click();

  const received = (): Promise<{ width: number; height: number; tells: boolean } | null> =>
    bob.inApp(async ({ files, images }, folder) => {
      const [transfer] = await files.list(`${files.documents}/${folder}`).catch(() => []);
      const [photo] = transfer ? await files.list(transfer.path) : [];
      if (photo?.name !== 'holiday.jpg') return null;
      const text = new TextDecoder('latin1').decode(await files.readBytes(photo.path));
      return { ...(await images.size(photo.path)), tells: text.includes('GPS') };
    }, `${BOB}/${ALICE}`);
  await expect.poll(received).toEqual({ width: 1200, height: 900, tells: false });
  const log = JSON.stringify(await server.controls.relayLog());
  const [url = ''] = /http:[^"\\]*holiday\.jpg\.asc/.exec(log) ?? [];
  expect((await (await fetch(url)).text()).slice(0, 27)).toBe('-----BEGIN PGP MESSAGE-----');
});
