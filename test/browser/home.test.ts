import type { FrameLocator, Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { PASSWORD } from '../kit/people';
import { choose, isAtHome } from './atThePhone';
import { openTown } from './openTown';

async function tabTo(page: Page, app: FrameLocator, name: RegExp): Promise<void> {
  for (let presses = 0; presses < 40; presses += 1) {
    const focused = await app.locator('body').evaluate(() => document.activeElement?.ariaLabel ?? '');
    if (name.test(focused)) return;
    await page.keyboard.press('Tab');
  }
  throw new Error(`The Tab key never comes to ${name}`);
}

test('the whole way from signing in to an open chat needs only a keyboard', async () => {
  const { app, page } = await (await openTown()).newPhone('alice');
  await tabTo(page, app, /^SIP address$/);
  await page.keyboard.type('alice');
  await tabTo(page, app, /^Password$/);
  await page.keyboard.type(PASSWORD);
  await page.keyboard.press('Enter');
  await isAtHome(app, 'alice');
  await tabTo(page, app, /^Enter address$/);
  await app.locator('body').evaluate(() => new Promise((later) => setTimeout(later))); // the field selects its text first
  await page.keyboard.type('bob');
  await app.getByRole('button', { name: /^bob\b/i }).waitFor();
  await tabTo(page, app, /^bob\b/i);
  await page.keyboard.press('Enter');
  await app.getByPlaceholder('Type a message...').waitFor();
  await app.getByText('bob@alpha.test').first().waitFor();
});

test('a double tap opens what a single one opens, and neither closes nor confirms it', async () => {
  const { app, page } = await (await openTown()).signIn('alice');
  await choose(app, 'Private key');
  await app.getByRole('menuitem', { name: 'Generate private key' }).dblclick();
  const dialog = app.getByRole('dialog');
  await dialog.waitFor();
  await page.waitForTimeout(500); // longer than a dialog takes to fade out
  await dialog.getByRole('button', { name: 'Generate new key' }).click({ clickCount: 3 });
  await dialog.getByRole('button', { name: 'Replace my key' }).waitFor();
  await page.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });

  await app.getByRole('button', { name: 'Show dialpad' }).click();
  await app.getByRole('button', { name: '5', exact: true }).dblclick();
  expect(await app.getByRole('searchbox').inputValue()).toBe('55');
});

test('whoever is asked for the phone book while typing goes on where it was', async () => {
  const { app, controls, page } = await (await openTown()).signIn('alice');
  await controls.setPermission('contacts', 'denied');
  const field = app.getByRole('searchbox');
  await field.click();
  await field.evaluate(() => new Promise((later) => setTimeout(later))); // it selects its text right after the tap
  await page.keyboard.type('bo');
  await page.getByRole('button', { name: 'Allow', exact: true }).click();
  await app.getByText('Bo', { exact: true }).waitFor();
  await page.keyboard.type('b');
  expect(await field.inputValue()).toBe('bob');
});

test('a pasted telephone link becomes a number that can be called, and nothing else', async () => {
  const { app } = await (await openTown()).signIn('alice');
  const field = app.getByRole('searchbox');
  await field.fill('tel:%2b41 44-668 18 00');
  await expect.poll(() => field.inputValue()).toBe('+41446681800');
  const disabled = ['Chat', 'Audio call', 'Video call', 'Conference'].map((name) =>
    app.getByRole('button', { name, exact: true }).isDisabled(),
  );
  expect(await Promise.all(disabled)).toEqual([true, false, true, true]);
});

test('a number is dialled on the keypad, where a held 0 is a plus', async () => {
  const { app, page } = await (await openTown()).signIn('alice');
  const key = (name: string): ReturnType<FrameLocator['getByRole']> => app.getByRole('button', { name, exact: true });
  await key('Show dialpad').click();
  await key('0').hover();
  await page.mouse.down();
  await expect.poll(() => app.getByRole('searchbox').inputValue()).toBe('+');
  await page.mouse.up();
  for (const digit of '3105') await key(digit).click();
  await key('Delete last character').click();
  expect(await app.getByRole('searchbox').inputValue()).toBe('+310');
  await key('Clear search and close dialpad').click();
  await key('5').waitFor({ state: 'detached' });
  expect(await app.getByRole('searchbox').inputValue()).toBe('');
});

test('a scanner that is closed again leaves the home screen as it was', async () => {
  const { app, controls, page } = await (await openTown()).signIn('alice');
  await controls.setPermission('camera', 'granted');
  const echo = app.getByText('Echo test');
  await echo.waitFor();
  await app.getByRole('button', { name: 'Scan QR code' }).click();
  await echo.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Cancel' }).click();
  await echo.waitFor();
  await controls.rotate();
  await app.getByRole('button', { name: 'Search contacts' }).waitFor();
});

test('whatever can be pressed has a role and a name', async () => {
  const { app } = await (await openTown()).signIn('alice');
  /** Those that lack one of the two. */
  const nameless = (): Promise<string[]> =>
    app.locator('button, a, input, [tabindex="0"]').evaluateAll((found) =>
      found
        .filter((one) => one.checkVisibility())
        .filter((one) => {
          const hasRole = one.hasAttribute('role') || ['A', 'BUTTON', 'INPUT'].includes(one.tagName);
          return !hasRole || !(one.ariaLabel || one.textContent);
        })
        .map((one) => one.outerHTML),
    );
  expect(await nameless()).toEqual([]);
  await app.getByRole('button', { name: 'Show dialpad' }).click();
  expect(await nameless()).toEqual([]);
  await app.getByRole('searchbox').fill('bob');
  await app.getByRole('button', { name: 'Chat', exact: true }).click();
  await app.getByRole('button', { name: 'Search messages' }).click();
  await app.getByRole('button', { name: 'Links' }).waitFor();
  expect(await nameless()).toEqual([]);
});

test('whoever closes with the keyboard what a menu has opened is back on the menu button', async () => {
  const { app, page } = await (await openTown()).signIn('alice');
  const isFocused = (place: Locator): Promise<boolean> => place.evaluate((one) => one === document.activeElement);
  const menu = app.getByRole('button', { name: 'Menu', exact: true });
  await menu.press('Enter');
  await app.getByRole('menuitem', { name: 'Add contact...' }).press('Enter');
  await expect.poll(() => isFocused(app.getByLabel('Enter SIP address'))).toBe(true);
  await page.keyboard.press('Escape');
  await expect.poll(() => isFocused(menu)).toBe(true);
});
