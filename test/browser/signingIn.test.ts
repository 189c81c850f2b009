import { expect, test, vi } from 'vitest';
import type { LocalServer } from '../../server';
import { getAccountInfo } from '../../src/accounts/accountApi';
import { usePhone } from '../../src/platform/phone';
import { addressOf, type Name, PASSWORD } from '../kit/people';
import { memoryPhone, startRun } from '../memoryPhone';
import { choose, isAtHome, signIn } from './atThePhone';
import { openTown } from './openTown';

/** As another phone of theirs would see it. */
async function emailOnServer({ url }: LocalServer, name: Name): Promise<string | undefined> {
  usePhone(startRun(memoryPhone('another')).phone);
  vi.spyOn(console, 'log').mockReturnValue();
  return (await getAccountInfo({ account: addressOf(name), password: PASSWORD, url: `${url}/settings` })).email;
}

test('who signs in once is at home after a reload, and the password is nowhere to be read', async () => {
  const { app, inApp, reload } = await (await openTown()).newPhone('alice');
  await signIn(app, 'alice', PASSWORD);
  await app.getByText('Registered on server').waitFor();
  await isAtHome(app, 'alice');
  const stored = await inApp(async ({ databases }) => {
    const { rows } = await (await databases.open('nuvra.db')).executeSql('select account, password from accounts');
    return rows.item(0);
  });
  expect(stored['account']).toBe('alice@alpha.test');
  expect(stored['password']).toBeTruthy();
  expect(stored['password']).not.toContain(PASSWORD);

  await reload();
  await isAtHome(app, 'alice');
  expect(await app.getByText('Sign in to continue').count()).toBe(0);
});

test('a server that is overloaded is asked again after 2, 4 and 8 seconds, until it takes the account', async () => {
  const { newPhone, server } = await openTown();
  const { app, inApp } = await newPhone('alice');
  await server.controls.disturbRegistrations({ reason: '503 Service Unavailable' });
  await signIn(app, 'alice', PASSWORD);
  await app.getByText('Sign In failed: 503 Service Unavailable').waitFor();
  const log = (): Promise<string> =>
    inApp(({ files }) => files.readText(`${files.documents}/logs.alice@alpha.test.txt`));
  const waits = async (): Promise<number[]> =>
    [...(await log()).matchAll(/retry in (\d+)s \(failure \d, code 503\)/g)].map(([, seconds]) => Number(seconds));
  // Up to a quarter more or less, so that not all phones come back at once.
  const about = (seconds: number): unknown => expect.toSatisfy((wait: number) => Math.abs(wait / seconds - 1) <= 0.25);
  await expect.poll(async () => (await waits()).slice(0, 3)).toEqual([about(2), about(4), about(8)]);
  await server.controls.calmDown();
  await isAtHome(app, 'alice');
  await expect.poll(async () => (await log()).split('retry in').at(-1)).toContain('-> registered');
});

test('an e-mail address that is changed while the server is busy gets there after a reload', async () => {
  const { newPhone, server } = await openTown();
  const { app, reload } = await newPhone('alice', { hurries: true });
  await signIn(app, 'alice', PASSWORD);
  await isAtHome(app, 'alice');
  await server.controls.disturbHttp({ path: '/settings', method: 'POST', what: { status: 503 } });
  await choose(app, 'Settings...', 'My account...');
  await app.getByRole('textbox', { name: 'Email' }).fill('alice@example.org');
  await app.getByRole('button', { name: 'Save' }).click();
  await app.getByRole('textbox', { name: 'Email' }).waitFor({ state: 'detached' });
  await reload();
  await isAtHome(app, 'alice');
  expect(await emailOnServer(server, 'alice')).toBeUndefined();
  await server.controls.calmDown();
  await expect.poll(() => emailOnServer(server, 'alice'), { interval: 200 }).toBe('alice@example.org');
});

test('another server can be looked at before one signs in at the own one', async () => {
  const { app } = await (await openTown()).newPhone('alice');
  await app.getByRole('link', { name: 'Choose another Nuvra server?' }).click();
  const domain = app.getByRole('textbox', { name: 'Nuvra server' });
  await domain.fill('nowhere.test');
  await app.getByRole('button', { name: 'Check domain' }).click();
  await app.getByText('No DNS TXT record').waitFor();
  await domain.fill('beta.test');
  await app.getByRole('button', { name: 'Check domain' }).click();
  await app.getByRole('button', { name: 'Use domain' }).waitFor();
  await app.getByRole('link', { name: 'Back to current Nuvra server' }).click();
  await signIn(app, 'alice', PASSWORD);
  await isAtHome(app, 'alice');
});

test('a new user chooses a name that is free, and is at home', async () => {
  const { app } = await (await openTown()).newPhone('alice');
  await app.getByRole('button', { name: 'Sign Up' }).click();
  const form = app.getByRole('dialog');
  const name = form.getByLabel('Username');
  await name.fill('Alice');
  await form.getByLabel('Email for password recovery').fill('bob@mail.test');
  await form.getByLabel('Password', { exact: true }).fill(PASSWORD);
  await form.getByLabel('Confirm password').fill(PASSWORD);
  await form.getByRole('button', { name: 'Sign Up' }).click();
  await form.getByText('Username is taken. Choose another one!').waitFor();
  await name.fill('Bob.Smith!');
  expect(await name.inputValue()).toBe('bob.smith');
  await form.getByRole('button', { name: 'Sign Up' }).click();
  await isAtHome(app, 'bob.smith');
});

test('two accounts take turns on one phone, each with its own look', async () => {
  const { app, reload } = await (await openTown()).signIn('bob');
  const theme = async (): Promise<string[]> => {
    await choose(app, 'Settings...', 'Preferences...');
    const chosen = await app
      .getByRole('radio', { checked: true })
      .evaluateAll((all) => all.map((one) => one.ariaLabel!));
    await app.getByRole('button', { name: 'Close', exact: true }).last().click();
    return chosen;
  };
  await choose(app, 'Sign out');
  await app.getByRole('button', { name: 'Sign out' }).click();
  await signIn(app, 'alice', PASSWORD);
  await isAtHome(app, 'alice');
  await choose(app, 'Settings...', 'Preferences...');
  await app.getByRole('radio', { name: 'Night' }).click();
  await app.getByRole('radio', { name: 'Teal bubble color' }).click();
  await app.getByRole('button', { name: 'Close', exact: true }).last().click();

  for (let turn = 1; turn <= 3; turn += 1) {
    await choose(app, 'Sign out');
    await app.getByRole('button', { name: 'Switch to bob@alpha.test' }).click();
    await isAtHome(app, 'bob');
    expect(await theme()).toEqual(['System', 'Blue bubble color']);
    await choose(app, 'Sign out');
    await app.getByRole('button', { name: 'Switch to alice@alpha.test' }).click();
    await isAtHome(app, 'alice');
  }
  await reload();
  await isAtHome(app, 'alice');
  expect(await theme()).toEqual(['Night', 'Teal bubble color']);
});

test('a telephone link in another app brings the number into the dial field', async () => {
  const { app, controls } = await (await openTown()).signIn('alice');
  await controls.home();
  await controls.openLink('tel:+41 (44) 123-45-67');
  await expect.poll(() => app.getByRole('searchbox').inputValue()).toBe('+41441234567');
});
