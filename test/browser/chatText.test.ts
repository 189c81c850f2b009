import { expect, test } from 'vitest';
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
