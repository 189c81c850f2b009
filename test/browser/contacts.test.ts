import { expect, test } from 'vitest';
import { PASSWORD } from '../kit/people';
import { choose, isAtHome, signIn } from './atThePhone';
import { openTown } from './openTown';

test('a number is added as people write it, and found as they dial it at home', async () => {
  const { app } = await (await openTown()).signIn('alice');
  await choose(app, 'Add contact...');
  const address = app.getByLabel('Enter SIP address');
  await address.fill('+31 (20) 765-43-21');
  expect(await address.inputValue()).toBe('+31207654321');
  await app.getByRole('button', { name: 'Save' }).click();
  const dentist = app.getByRole('button', { name: '+31207654321' });
  await dentist.getByText('21', { exact: true }).waitFor();

  await choose(app, 'Settings...', 'Preferences...');
  await app.getByRole('button', { name: 'Expand advanced settings' }).click();
  await app.getByLabel('Replace 0 with').fill('+31');
  await app.getByRole('button', { name: 'Close', exact: true }).last().click();
  await app.getByRole('searchbox').fill('020765');
  await dentist.waitFor();
  await app.getByRole('searchbox').fill('021765');
  await dentist.waitFor({ state: 'detached' });
});

test('a name that is written from the right, and is too long for the list, keeps its beginning', async () => {
  const { app } = await (await openTown()).signIn('alice');
  await choose(app, 'Add contact...');
  const name = 'محمد عبد الرحمن عبد الله السيد '.repeat(10).trim();
  await app.getByLabel('Display name').fill(name);
  await app.getByLabel('Enter SIP address').fill('muhammad@beta.test');
  await app.getByRole('button', { name: 'Save' }).click();
  const line = app.getByText(name).last();
  // What stands beyond the line's end is cut: the first letter must not.
  const isFirstLetterSeen = (element: HTMLElement): boolean => {
    const letter = document.createRange();
    letter.setStart(element.firstChild!, 0);
    letter.setEnd(element.firstChild!, 1);
    return letter.getBoundingClientRect().right <= element.getBoundingClientRect().right + 1;
  };
  await expect.poll(() => line.evaluate(isFirstLetterSeen)).toBe(true);
});

test('after a new password, only that one signs in', async () => {
  const town = await openTown();
  const { app } = await town.signIn('alice');
  await choose(app, 'Settings...', 'My account...');
  await app.getByRole('button', { name: 'Change password' }).click();
  const password = app.getByLabel('New password');
  await password.fill('abc');
  await app.getByRole('button', { name: 'Save' }).click();
  await app.getByText('Password must be at least 6 characters').waitFor();
  await password.fill('Secret9');
  await app.getByRole('button', { name: 'Save' }).click();
  await app.getByText('Password successfully changed').first().waitFor();
  await password.waitFor({ state: 'detached' });

  const tablet = await town.newPhone('tablet');
  await signIn(tablet.app, 'alice', PASSWORD);
  await tablet.app.getByText('Wrong account or password').waitFor();
  await signIn(tablet.app, 'alice', 'Secret9');
  await isAtHome(tablet.app, 'alice');
});

test('the keyboard leaves the password that is being written in sight, on a small phone too', async () => {
  const { app, controls, page } = await (await openTown()).signIn('alice');
  await page.setViewportSize({ width: 360, height: 640 });
  await choose(app, 'Settings...', 'My account...');
  await app.getByRole('button', { name: 'Change password' }).click();
  const password = app.getByLabel('New password');
  await password.fill('Secret9');
  await controls.showKeyboard();
  const isAboveButton = async (): Promise<boolean> => {
    const { height, y } = (await password.boundingBox())!;
    return y + height < (await app.getByRole('button', { name: 'Save' }).boundingBox())!.y;
  };
  await expect.poll(isAboveButton).toBe(true);
});

test('a held contact is picked, also where the button that deletes it comes up under the finger', async () => {
  const { app, inApp, page, reload } = await (await openTown()).signIn('alice');
  await inApp(async ({ databases }) => {
    const database = await databases.open('nuvra.db');
    await database.executeSql(
      `with recursive numbers (n) as (select 1 union all select n + 1 from numbers where n < 20)
       insert into contacts (account, contact_id, uri, uris, name, tags, timestamp)
       select 'alice@alpha.test', 'friend' || n, 'friend' || n || '@alpha.test', 'friend' || n || '@alpha.test',
         'Friend ' || n, 'messages', unixepoch() from numbers`,
    );
  });
  await reload();
  const deletion = app.getByRole('button', { name: 'Delete 1' });
  const stop = app.getByRole('button', { name: 'Stop selecting' });
  await app.getByText('Friend 1', { exact: true }).click({ button: 'right' });
  const button = (await deletion.boundingBox())!;
  await stop.click();
  await stop.waitFor({ state: 'detached' });
  const x = button.x + button.width / 2;
  const isOnContact = (y: number): Promise<boolean> =>
    app
      .locator('body')
      .evaluate((_, at) => Boolean(document.elementFromPoint(at.x, at.y)?.closest('button')), { x, y });
  const upper = button.y + 10; // between two contacts, perhaps: then the lower end is on one
  const y = (await isOnContact(upper)) ? upper : upper + 36;

  const finger = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchEnd', touchPoints: { x: number; y: number }[]): Promise<unknown> =>
    finger.send('Input.dispatchTouchEvent', { type, touchPoints });
  await touch('touchStart', [{ x, y }]);
  await deletion.waitFor();
  await touch('touchEnd', []);
  await app
    .getByRole('button', { name: /^Friend/, pressed: false })
    .first()
    .click(); // not the one that is held
  await app.getByRole('button', { name: 'Delete 2' }).waitFor();
});
