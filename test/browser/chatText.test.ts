import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { addressOf } from '../kit/people';
import { openFromList } from './atThePhone';
import { openTown } from './openTown';

const [ALICE, BOB] = [addressOf('alice'), addressOf('bob')];

test('HTML from somebody else is read, and its links open outside; its scripts never run', async () => {
  const { server, signIn } = await openTown();
  const { app, controls, page } = await signIn('alice');
  const alerts: string[] = [];
  page.on('dialog', (dialog) => {
    alerts.push(dialog.message());
    void dialog.dismiss();
  });
  const content = '<a href="https://example.org/a">site</a><script>alert(1)</script> Favourite color: blue';
  await server.controls.injectMessage({ sender: BOB, receiver: ALICE, contentType: 'text/html', content });
  await openFromList(app, 'Favourite color: blue');
  const message = app.getByRole('group', { name: `Message from ${BOB}` });
  await expect.poll(() => message.innerText()).toContain('site Favourite color: blue');
  await message.getByRole('link', { name: 'site' }).click();
  await expect.poll(async () => (await controls.view()).openedLinks).toEqual(['https://example.org/a']);
  expect(alerts).toEqual([]);

  await message.focus();
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await expect.poll(async () => (await controls.view()).openedLinks.length).toBe(2);
  expect(await app.getByRole('button', { name: 'Close menu' }).count()).toBe(0);
});

const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

test('a picture in a message, or as one, is drawn, and asks no other server for more', async () => {
  const { server, signIn } = await openTown();
  const asked: string[] = [];
  const spy = createServer(({ url = '' }, answer) => {
    asked.push(url);
    answer.end();
  });
  await new Promise<void>((ready) => spy.listen(0, '127.0.0.1', ready));
  onTestFinished(() => void spy.close());
  const more = (path: string): string => `#"),url("http://127.0.0.1:${(spy.address() as AddressInfo).port}/${path}`;

  const { app } = await signIn('alice');
  const say = (contentType: string, content: string): Promise<string> =>
    server.controls.injectMessage({ sender: BOB, receiver: ALICE, contentType, content });
  await say('text/html', `Look: <img src='data:image/png;base64,${PIXEL}${more('html')}' alt="dot">`);
  await say('image/png', PIXEL + more('message'));
  await say('text/plain', 'Nice?');
  await openFromList(app, 'Nice?');
  const drawn = (): Promise<number> =>
    app
      .getByRole('group', { name: `Message from ${BOB}` })
      .locator('img')
      .evaluateAll((pictures) => pictures.filter((one) => (one as HTMLImageElement).naturalWidth === 1).length);
  await expect.poll(drawn).toBe(2);
  expect(asked).toEqual([]);
});
