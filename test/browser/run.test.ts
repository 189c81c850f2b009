import { expect, test } from 'vitest';
import { openPhone } from './openPhone';

test('OpenPGP runs in workers, several messages at a time', async () => {
  const alice = await openPhone('alice');
  const seen = await alice.inApp(async ({ pgp, files }) => {
    const [own, other] = await Promise.all([pgp.generate('alice@alpha.test'), pgp.generate('bob@alpha.test')]);
    const texts = Array.from({ length: 40 }, (_, number) => `message ${number}`);
    const sealed = await Promise.all(texts.map((text) => pgp.encrypt(text, `${other.public}\n${own.public}`)));
    const opened = await Promise.all(sealed.map((armour) => pgp.decrypt(armour, own.private)));
    const forBob = await pgp.encrypt('secret', other.public);
    const refused = await pgp.decrypt(forBob, own.private).catch((error: { code: string }) => error.code);

    const [plain, hidden, back] = ['plain', 'hidden', 'back'].map((name) => `${files.caches}/${name}`) as [
      string,
      string,
      string,
    ];
    const content = crypto.getRandomValues(new Uint8Array(60_000));
    await files.writeBytes(plain, content);
    await pgp.encryptFile(plain, hidden, own.public);
    await pgp.decryptFile(hidden, back, own.private, content.length);
    const returned = await files.readBytes(back);
    return {
      areOpened: opened.join() === texts.join(),
      refused,
      isSameFile: returned.length === content.length && returned.every((byte, place) => byte === content[place]),
    };
  });
  expect(seen).toMatchObject({ areOpened: true, refused: 'wrong-key', isSameFile: true });
  const workers = alice.page.workers().filter((worker) => worker.url().includes('pgp.worker'));
  expect(workers.length).toBeGreaterThan(1);
});

test('a photo is shrunk upright, without the place where it was taken', async () => {
  const alice = await openPhone('alice');
  const seen = await alice.inApp(async ({ images, files }) => {
    const canvas = new OffscreenCanvas(2400, 1200);
    const pen = canvas.getContext('2d')!;
    pen.fillStyle = '#f00';
    pen.fillRect(0, 0, 1200, 1200); // the left half, which the orientation below turns to the top
    const jpeg = new Uint8Array(await (await canvas.convertToBlob({ type: 'image/jpeg' })).arrayBuffer());
    // An EXIF block with one entry: orientation 6, the camera was held upright.
    const exif = [0xff, 0xe1, 0, 34, 69, 120, 105, 102, 0, 0, 77, 77, 0, 42, 0, 0, 0, 8, 0, 1];
    exif.push(1, 18, 0, 3, 0, 0, 0, 1, 0, 6, 0, 0, 0, 0, 0, 0);
    const [from, to] = [`${files.caches}/photo.jpg`, `${files.caches}/small.jpg`];
    await files.writeBytes(from, new Uint8Array([...jpeg.subarray(0, 2), ...exif, ...jpeg.subarray(2)]));
    const measured = await images.size(from);
    const shrunk = await images.shrink(from, to, 1200);
    const small = await files.readBytes(to);
    const drawn = new OffscreenCanvas(shrunk.width, shrunk.height).getContext('2d')!;
    drawn.drawImage(await createImageBitmap(new Blob([small as Uint8Array<ArrayBuffer>])), 0, 0);
    return {
      measured,
      shrunk,
      redAtTop: drawn.getImageData(300, 100, 1, 1).data[0]!,
      hasExif: String.fromCharCode(...small.subarray(0, 200)).includes('Exif'),
      notAPicture: await images.shrink('/documents/none.jpg', to, 1200).catch((error: Error) => error.message),
    };
  });
  expect(seen.measured).toEqual({ width: 1200, height: 2400 });
  expect(seen.shrunk).toEqual({ width: 600, height: 1200 });
  expect(seen.redAtTop).toBeGreaterThan(200);
  expect(seen.hasExif).toBe(false);
  expect(seen.notAPicture).toContain('No such file');
});
