import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import type { QuestionOf } from '../../phone/questions';
import { addressOf, PASSWORD } from '../kit/people';
import { choose, signIn } from './atThePhone';
import type { PhoneInBrowser } from './openPhone';
import { type BrowserTown, openTown } from './openTown';

/** The browser draws the page in front at full speed, the others once a second. */
async function tap({ app, page }: PhoneInBrowser, name: string): Promise<void> {
  await page.bringToFront();
  await app.getByRole('dialog').getByRole('button', { name, exact: true }).last().click(); // the first is the backdrop
}

async function chooseKey({ app, page }: PhoneInBrowser, entry: string): Promise<void> {
  await page.bringToFront();
  await choose(app, 'Private key...', entry);
}

const says = ({ app }: PhoneInBrowser, text: string | RegExp): Promise<void> => app.getByText(text).waitFor();

const codeOf = ({ app }: PhoneInBrowser): Promise<string> => app.getByText(/^\d{6}$/).innerText();
const codeField = ({ app }: PhoneInBrowser): Locator => app.getByRole('textbox', { name: /^Code/ });

async function keyId(phone: PhoneInBrowser): Promise<string> {
  await chooseKey(phone, 'Show public key');
  const { app, controls } = phone;
  const line = app.getByText(/^Key ID: [0-9A-F]{16}$/);
  const text = await line.innerText();
  await controls.pressBack();
  await line.waitFor({ state: 'detached' });
  return text;
}

interface Frame {
  content?: string;
  content_type?: string;
  data?: string;
  nuvrartc?: string;
}

/** What phones have asked of the server, oldest first. */
async function asked({ server }: BrowserTown, kind: string): Promise<Frame[]> {
  return (await server.controls.relayLog()).map(({ frame }) => frame as Frame).filter((one) => one.nuvrartc === kind);
}

async function openChat({ app, page }: PhoneInBrowser, peer: string): Promise<void> {
  await page.bringToFront();
  await app.getByRole('searchbox').fill(peer);
  await app.getByRole('button', { name: 'Chat', exact: true }).click();
  await app.getByRole('textbox', { name: 'Message' }).waitFor();
}

async function write({ app, page }: PhoneInBrowser, text: string): Promise<void> {
  await page.bringToFront();
  const field = app.getByRole('textbox', { name: 'Message' });
  await field.fill(text);
  await field.press('Enter');
}

const bubble = ({ app }: PhoneInBrowser, text: string): Locator =>
  app.getByRole('group', { name: /message/i }).filter({ hasText: text });

/** What is written to them from now on is sealed. */
const knowsKeyOf = async ({ inApp }: PhoneInBrowser, address: string): Promise<void> => {
  const key = (): Promise<unknown> =>
    inApp(async ({ databases }, uri) => {
      const database = await databases.open('nuvra.db');
      const { rows } = await database.executeSql('select public_key from contacts where uri = ?', [uri]);
      return rows.length && rows.item(0)['public_key'];
    }, address);
  await expect.poll(key).toBeTruthy();
};

async function makeNewKey(phone: PhoneInBrowser): Promise<void> {
  await chooseKey(phone, 'Generate private key...');
  for (const label of ['Generate new key', 'Replace my key', 'Yes, replace it']) await tap(phone, label);
  await says(phone, 'New private key generated');
}

test('two people get their first keys and write to each other, also after one of them has made a new one', async () => {
  const town = await openTown({ withoutKeys: ['alice', 'bob'] });
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  const first = await keyId(alice);
  expect(await keyId(bob)).not.toBe(first);

  await alice.page.bringToFront();
  await choose(alice.app, 'Add contact...');
  await alice.app.getByLabel('Enter SIP address').fill(addressOf('bob'));
  await alice.app.getByRole('button', { name: 'Save' }).click();
  await alice.app.getByRole('button', { name: /^Bob/ }).waitFor();
  await openChat(alice, 'bob');
  await knowsKeyOf(alice, addressOf('bob'));
  await write(alice, 'hello');
  await openChat(bob, 'alice');
  await bubble(bob, 'hello').waitFor();
  const sent = await asked(town, 'account-send-message');
  const texts = sent.flatMap(({ content, content_type }) => (content_type === 'text/plain' ? content : []));
  expect(texts.filter((body) => !body?.startsWith('-----BEGIN PGP MESSAGE-----'))).toEqual([]);
  const escrowed = (await asked(town, 'account-store-private-key')).map(({ data }) => atob(data!));
  expect(escrowed).toHaveLength(2);
  expect(escrowed.join()).not.toContain('PRIVATE KEY BLOCK');

  await alice.controls.pressBack();
  await makeNewKey(alice);
  expect(await keyId(alice)).not.toBe(first);
  await write(bob, 'four');
  await openChat(alice, 'bob'); // sealed for her old key, which she has kept
  await bubble(alice, 'four').waitFor();
});

test('a new phone gets the private key from the old one with a code', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  await expect.poll(() => asked(town, 'account-fetch-private-key')).not.toEqual([]);
  await town.server.controls.deleteEscrowedKey(addressOf('alice'));
  const tablet = await town.newPhone('tablet');
  await signIn(tablet.app, 'alice', PASSWORD);
  await says(tablet, /^On your other device, choose Private key/);
  expect(await codeField(tablet).count()).toBe(0);

  await chooseKey(phone, 'Export private key...');
  const code = await codeOf(phone);
  await tap(phone, 'Export');
  await says(phone, 'Enter pincode on the other device');
  await codeField(tablet).fill(code === '000000' ? '111111' : '000000');
  await tap(tablet, 'Import');
  await says(tablet, 'Incorrect code');
  await codeField(tablet).fill(code);
  await tap(tablet, 'Import');
  await says(tablet, 'Private key imported');
  await phone.app.getByRole('dialog').waitFor({ state: 'detached' });
  await tap(tablet, 'OK');
  expect(await keyId(tablet)).toBe(await keyId(phone));
});

test('a private key comes back from its file after a new one was made, and the other phone chooses', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  const tablet = await town.newPhone('tablet');
  await signIn(tablet.app, 'alice', PASSWORD);
  const old = await keyId(phone);
  expect(await keyId(tablet)).toBe(old);

  await chooseKey(phone, 'Backup private key...');
  const code = await codeOf(phone);
  await tap(phone, 'Export');
  const share = (await phone.controls.whenAsked('share')) as QuestionOf<'share'>;
  const backup = await phone.inApp(({ files }, url) => files.readText(url), share.asked.url!);
  await phone.controls.answer(share, true);
  await says(phone, 'Keep this code: the file is useless without it');
  await tap(phone, 'Close');

  await makeNewKey(phone);
  const question = /^Another device uses a different private key/;
  await says(tablet, question);
  await tap(tablet, 'Import'); // without a code: the account password opens what the server keeps
  await says(tablet, 'Private key imported');
  await tap(tablet, 'OK');
  const made = await keyId(tablet);
  expect(made).not.toBe(old);

  await chooseKey(phone, 'Restore private key...');
  await phone.app.getByRole('textbox', { name: 'Backup' }).fill(backup);
  await codeField(phone).fill(code);
  await tap(phone, 'Restore');
  await says(phone, 'Private key restored');
  expect(await keyId(phone)).toBe(old);
  await says(tablet, question);
  await tap(tablet, "Use this device's key");
  await says(phone, question);
  expect(await keyId(tablet)).toBe(made);
});
