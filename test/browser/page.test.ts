import { expect, inject, test } from 'vitest';
import { startServer } from '../../server';
import { openPhone } from './openPhone';

test('the panel closes the app, and the icon on the home screen opens it again', async () => {
  const { page, controls } = await openPhone('alice');
  await page.getByRole('button', { name: 'Close app' }).click();
  expect(await controls.view()).toMatchObject({ appState: null });
  expect(await page.locator('iframe').count()).toBe(0);
  await page.getByRole('button', { name: 'Open Tesmo' }).click();
  await expect.poll(async () => (await controls.view()).appState).toBe('active');
});

test('an alert stands above the app, and the pressed button answers it', async () => {
  const { page, inApp } = await openPhone('alice');
  const pressed = inApp(
    ({ alert }) =>
      new Promise<string>((answer) => {
        const button = (text: string): { text: string; onPress(): void } => ({ text, onPress: () => answer(text) });
        alert.show('Delete it?', 'It is gone then.', [button('Keep'), button('Delete')]);
      }),
  );
  await page.getByRole('alertdialog', { name: 'Delete it?' }).getByRole('button', { name: 'Delete' }).click();
  expect(await pressed).toBe('Delete');
});

test('whoever is asked while typing goes on where it was', async () => {
  const { app, page, inApp } = await openPhone('alice');
  const field = app.getByLabel('SIP address');
  await field.fill('ali');
  const answer = inApp(({ permissions }) => permissions.request('contacts'));
  const allow = page.getByRole('button', { name: 'Allow', exact: true });
  await allow.click();
  expect(await answer).toBe('granted');
  await allow.waitFor({ state: 'detached' });
  await page.keyboard.type('ce');
  expect(await field.inputValue()).toBe('alice');
});

test('the camera gives a photo, and documents come from the computer', async () => {
  const { page, inApp } = await openPhone('alice');
  const photo = inApp(({ pickers }) => pickers.camera({ mediaType: 'photo' }));
  await page.getByRole('button', { name: 'Take photo' }).click();
  expect((await photo).assets).toMatchObject([{ type: 'image/jpeg', width: 1200, height: 1600 }]);

  const letter = inApp(async ({ pickers, files }) => {
    const [picked] = await pickers.documents({});
    return { name: picked!.name, text: await files.readText(picked!.uri) };
  });
  const [chooser] = await Promise.all([
    page.waitForEvent('filechooser'),
    page.getByRole('dialog', { name: 'Files' }).getByRole('button', { name: 'Choose' }).click(),
  ]);
  await chooser.setFiles({ name: 'letter.txt', mimeType: 'text/plain', buffer: Buffer.from('Dear Bob') });
  expect(await letter).toEqual({ name: 'letter.txt', text: 'Dear Bob' });
});

test('without a network the app gets no answers, and hears that it is gone', async () => {
  const { page, inApp } = await openPhone('alice');
  const ask = (): Promise<string> =>
    inApp(async ({ http, network }) => {
      const answer = await http.request('/app.html').then(
        ({ status }) => status,
        (error: Error) => error.message,
      );
      return `${network.state().type}: ${answer}`;
    });
  expect(await ask()).toBe('wifi: 200');
  await page.getByRole('radio', { name: 'Off' }).check({ force: true });
  expect(await ask()).toBe('none: No network');
});

test("in a window of a phone's size there is nothing but the app", async () => {
  const { page, inApp } = await openPhone('alice', { width: 390, height: 844 });
  expect(await page.locator('iframe').boundingBox()).toEqual({ x: 0, y: 0, width: 390, height: 844 });
  expect(await page.getByRole('complementary').isVisible()).toBe(false);
  expect(await inApp(({ window }) => window.size())).toEqual({ width: 390, height: 844 });
});

test('a phone is open in one tab at a time, and the next goes on when that one is closed', async () => {
  const first = await openPhone('alice');
  const opening = openPhone('alice');
  const second = await first.page.context().waitForEvent('page');
  await second.getByRole('heading', { name: "alice's phone is open in another tab" }).waitFor();
  await first.kill();
  expect(await (await opening).controls.view()).toMatchObject({ appState: 'active' });
});

test('emojis have their colours, also on a computer without a font for them', async () => {
  const { inApp } = await openPhone('alice');
  const hasColours = (): Promise<boolean> =>
    inApp(async () => {
      await document.fonts.load('20px Arial', '👍');
      const pen = new OffscreenCanvas(20, 20).getContext('2d')!;
      pen.font = '20px Arial, sans-serif';
      pen.fillText('👍', 0, 16);
      const { data } = pen.getImageData(0, 0, 20, 20);
      return data.some((red, place) => place % 4 === 0 && red !== data[place + 2]);
    });
  await expect.poll(hasColours).toBe(true);
});

test('a phone starts without a complaint in the console', async () => {
  const server = await startServer();
  const { page, app, reload } = await openPhone('alice', { server });
  const complaints: string[] = [];
  page.on('pageerror', ({ message }) => complaints.push(message));
  page.on('console', (message) => {
    if (['warning', 'error'].includes(message.type())) complaints.push(message.text());
  });
  await reload();
  await app.getByLabel('SIP address').fill('alice');
  await server.stop();
  expect(complaints).toEqual([]);
});

test('a camera that the browser refuses is blocked for the app too', async () => {
  const { page, controls, inApp } = await openPhone('alice');
  await controls.setPermission('camera', 'granted');
  const ask = (): Promise<string> => inApp(({ permissions }) => permissions.request('camera'));
  expect(await ask()).toBe('granted');
  const browser = await page.context().newCDPSession(page);
  await browser.send('Browser.setPermission', { permission: { name: 'camera' }, setting: 'denied' });
  expect(await ask()).toBe('blocked');
  await browser.send('Browser.resetPermissions');
});

test('the app speaks to other sites as whoever it wants to be, and reaches no neighbour that way', async () => {
  const { inApp } = await openPhone('alice');
  const ask = (url: string): Promise<unknown> =>
    inApp(async ({ http }, at) => {
      const response = await http.request(at, { headers: { 'User-Agent': 'curl/8.4.0', Cookie: 'CONSENT=YES+' } });
      return [response.status, response.url, response.json()];
    }, url);
  const mirror = `${inject('mirror')}/`;
  expect(await ask(mirror)).toMatchObject([200, mirror, { 'user-agent': 'curl/8.4.0', cookie: 'CONSENT=YES+' }]);
  const neighbour = `http://127.0.0.1:${inject('pagePort')}`;
  await expect(ask(neighbour)).rejects.toThrow('Not an address outside');
  const stranger = await fetch(`${neighbour}/helper/request`, { method: 'POST', body: '{}' });
  expect(stranger.status).toBe(403);
});
