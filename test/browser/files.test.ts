import { expect, test } from 'vitest';
import { openPhone } from './openPhone';

test('files on disk keep the rules that the app counts on', async () => {
  const alice = await openPhone('alice');
  const seen = await alice.inApp(async ({ files }) => {
    const folder = `${files.documents}/bob`;
    await files.makeFolder(`${folder}/inner`);
    const log = `file://${folder}/inner/log.txt`;
    for (let line = 0; line < 20; line++) void files.appendText(log, `${line} €\n`);
    await files.writeText(`${folder}/photo`, 'a longer old one');
    await files.writeText(`${folder}/photo.tmp`, 'new');
    await files.move(`${folder}/photo.tmp`, `${folder}/photo`);
    await files.move(folder, `${files.documents}/carol`);
    const moved = `${files.documents}/carol`;
    const entries = await files.list(moved);
    return {
      sizes: Object.fromEntries(entries.map(({ name, size, isFile }) => [name, isFile ? size : 'folder'])),
      lines: await files.readText(`${moved}/inner/log.txt`),
      part: await files.readBase64(`${moved}/photo`, 2, 1),
      isGone: !(await files.exists(folder)),
      outside: await files.readText('/documents/../../../../etc/passwd').catch((error: Error) => error.message),
      pathless: await files.readText('').catch((error: Error) => error.message),
      missing: await files.remove(folder).catch((error: Error) => error.message),
      hasSpace: (await files.freeSpace()) > 1e6,
    };
  });
  expect(seen).toEqual({
    sizes: { inner: 'folder', photo: 3 },
    lines: Array.from({ length: 20 }, (_, line) => `${line} €\n`).join(''),
    part: btoa('ew'),
    isGone: true,
    outside: expect.stringContaining('No such file'),
    pathless: expect.stringContaining('No such file'),
    missing: expect.stringContaining('No such file'),
    hasSpace: true,
  });
});

test('a folder that went and came again holds nothing of before', async () => {
  const alice = await openPhone('alice');
  const seen = await alice.inApp(async ({ files }) => {
    const chats = `${files.documents}/chats`;
    const namesIn = async (path: string): Promise<string[]> => (await files.list(path)).map(({ name }) => name);
    await files.makeFolder(`${chats}/bob`);
    await files.writeText(`${chats}/bob/photo`, 'old');
    await files.move(chats, `${files.documents}/moved`);
    const missing = await files.writeText(`${chats}/bob/photo`, 'new').catch((error: Error) => error.message);
    await files.makeFolder(`${chats}/bob`);
    const empty = await namesIn(`${chats}/bob`);
    await files.writeText(`${chats}/bob/photo`, 'new');
    const moved = await files.readText(`${files.documents}/moved/bob/photo`);
    return { missing, empty, moved, photo: await files.readText(`${chats}/bob/photo`) };
  });
  expect(seen).toEqual({ missing: expect.stringContaining('No such file'), empty: [], moved: 'old', photo: 'new' });
});

test('a file that was being replaced when the page was killed is the old one or the new one', async () => {
  const SIZE = 3_000_000;
  const alice = await openPhone('alice');
  await alice.inApp(async ({ files }, size) => {
    const write = (value: number): Promise<void> =>
      files.writeBytes(`${files.documents}/video`, new Uint8Array(size).fill(value));
    await write(1);
    for (let value = 2; value < 100; value++) void write(value);
  }, SIZE);
  await alice.kill();

  const again = await openPhone('alice');
  const found = await again.inApp(async ({ files }) => {
    const bytes = await files.readBytes(`${files.documents}/video`);
    return { size: bytes.length, isWhole: bytes.every((byte) => byte === bytes[0]) };
  });
  expect(found).toEqual({ size: SIZE, isWhole: true });
});

test('a picture can be shown from its file for as long as the app runs', async () => {
  const alice = await openPhone('alice');
  const url = await alice.inApp(async ({ files }) => {
    const canvas = new OffscreenCanvas(3, 2);
    canvas.getContext('2d');
    const picture = await canvas.convertToBlob({ type: 'image/png' });
    await files.writeBytes(`${files.documents}/photo.png`, new Uint8Array(await picture.arrayBuffer()));
    return files.viewUrl(`${files.documents}/photo.png`);
  });
  const load = (address: string): Promise<number> =>
    new Promise((loaded) => {
      const picture = new Image();
      picture.onload = () => loaded(picture.width);
      picture.onerror = () => loaded(0);
      picture.src = address;
    });
  expect(await alice.page.evaluate(load, url)).toBe(3);
  await alice.controls.closeApp();
  expect(await alice.page.evaluate(load, url)).toBe(0);
});

test('a wiped app finds the phone that it had, and nobody reads its secrets elsewhere', async () => {
  const alice = await openPhone('alice');
  const before = await alice.inApp(async ({ device, secrets, keyValue }) => {
    const secret = await secrets.protect('password');
    await keyValue.removeMany(await keyValue.keys());
    return { secret, deviceId: device.deviceId };
  });
  await alice.reload();
  const after = await alice.inApp(
    async ({ device, secrets }, secret) => ({ text: await secrets.reveal(secret), deviceId: device.deviceId }),
    before.secret,
  );
  expect(after).toEqual({ text: 'password', deviceId: before.deviceId });

  const mallory = await openPhone('mallory');
  const stolen = await mallory.inApp(({ secrets }, secret) => secrets.reveal(secret).catch(() => null), before.secret);
  expect(stolen).toBeNull();
});
