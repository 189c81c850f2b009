// @vitest-environment node
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import type { PhoneBody } from '../phone/PhoneBody';
import { type LocalServer, startServer } from '../server';
import { createConnection } from '../src/nuvrartc';
import type { Account, AddressBook, Connection, ServerContact } from '../src/nuvrartc/types';
import { usePhone } from '../src/platform/phone';
import { memoryPhone, startRun } from './memoryPhone';

const ALICE = 'alice@alpha.test';
const BOB = 'bob@alpha.test';
let server: LocalServer;
let body: PhoneBody;

beforeEach(async () => {
  server = await startServer({ accounts: { [ALICE]: 'secret', [BOB]: 'secret' }, addressBook: true });
  onTestFinished(() => server.stop());
  body = memoryPhone('book');
  usePhone(startRun(body).phone);
});

interface Device {
  connection: Connection;
  account: Account;
  book: AddressBook;
  heard: string[];
}
async function addAccount(connection: Connection, address: string, deviceId: string): Promise<Account> {
  const account = await new Promise<Account>((added) =>
    connection.addAccount({ account: address, password: 'secret', deviceId, deviceName: deviceId }, (_, one) =>
      added(one!),
    ),
  );
  account.register();
  return account;
}
async function signIn(deviceId: string, address = ALICE): Promise<Device> {
  const connection = createConnection({ server: server.wsServer });
  onTestFinished(() => connection.close());
  const { addressbook: book } = connection;
  const heard: string[] = [];
  for (const event of ['dataCacheLoaded', 'dataLoaded', 'dataUpdated'] as const)
    book.on(event, () => heard.push(`${event} ${book.contacts.map(({ name }) => name).join()}`));
  book.on('dataDeleted', ({ data, type }) => heard.push(`${type} ${data.id} deleted`));
  book.on('dataUpdateFailed', ({ error, id, retryable }) => heard.push(`${id} refused ${error} ${retryable}`));
  const account = await addAccount(connection, address, deviceId);
  await expect.poll(() => heard.join()).toContain('dataLoaded');
  return { connection, account, book, heard };
}
const named = (id: string, name = id): ServerContact => ({ id, name, uris: [{ uri: `${id}@x.test` }], attributes: {} });
const done = (work: (answer: (error?: Error | null) => void) => void): Promise<string> =>
  new Promise((answered) => work((error) => answered(error?.message ?? 'ok')));

test('two devices have one book, and own writes are no news', async () => {
  const [phone, tablet] = [await signIn('phone'), await signIn('tablet')];
  const written = done((answer) => phone.book.addContact(named('bob'), answer));
  expect(phone.book.contacts.map(({ id }) => id)).toEqual(['bob']);
  expect(await written).toBe('ok');
  await done((answer) =>
    phone.book.addGroup({ id: 'g', name: 'Work', attributes: {}, contacts: [named('bob')] }, answer),
  );
  await done((answer) => phone.book.refresh(answer));
  expect(phone.heard).toEqual(['dataLoaded ']);
  await done((answer) => tablet.book.refresh(answer));
  expect(tablet.book.groups[0]?.contacts[0]).toBe(tablet.book.getContact('bob'));

  await done((answer) => tablet.book.deleteContact('bob', answer));
  await done((answer) => phone.book.refresh(answer));
  expect(phone.heard.slice(1)).toEqual(['contact bob deleted', 'dataUpdated ']);
  expect(phone.book.getGroup('g')?.contacts).toEqual([]);
});

test('a write that would undo another device is refused, and the book is fetched', async () => {
  const [phone, tablet] = [await signIn('phone'), await signIn('tablet')];
  await done((answer) => phone.book.addContact(named('bob'), answer));
  await done((answer) => tablet.book.refresh(answer));
  await done((answer) => phone.book.updateContact(named('bob', 'Bobby'), answer));
  expect(await done((answer) => tablet.book.updateContact(named('bob', 'Robert'), answer))).toMatch(/^409/);
  await expect.poll(() => tablet.heard.at(-1)).toBe('dataUpdated Bobby');
  expect(tablet.heard.at(-2)).toMatch(/^bob refused 409.*true$/);
  expect(await done((answer) => tablet.book.updateContact(named('bob', 'Robert'), answer))).toBe('ok');
  expect(await done((answer) => tablet.book.updateContact(named('eve'), answer))).toMatch(/^404/);
  expect(tablet.heard.at(-1)).toMatch(/^eve refused 404.*false$/);
  expect(tablet.book.contacts.map(({ name }) => name)).toEqual(['Robert']);
});

test('the phone keeps the book with what it has written, and forgets it when somebody else comes', async () => {
  const first = await signIn('phone');
  for (const id of ['bob', 'carol']) await done((answer) => first.book.addContact(named(id), answer));
  first.connection.close();
  const next = await signIn('phone');
  expect(next.heard).toEqual(['dataCacheLoaded bob,carol', 'dataLoaded bob,carol']);
  next.connection.removeAccount(next.account);
  const again = await addAccount(next.connection, ALICE, 'phone');
  expect(next.book.contacts).toHaveLength(2);
  next.connection.removeAccount(again);
  await addAccount(next.connection, BOB, 'phone');
  expect(next.book.contacts).toEqual([]);
  await expect.poll(() => next.heard.at(-1)).toBe('dataLoaded ');
});

test('a lost book is read as the server has it, and an object that nobody can read keeps its id', async () => {
  const book = { contacts: [{ id: 'odd', uris: 'none' as never }, named('bob')], groups: [{ id: 'g' }] };
  await server.controls.seedAccount({ address: ALICE, password: 'secret', book });
  const { book: phone, heard } = await signIn('phone');
  expect(phone.contacts).toEqual([{ id: 'odd', name: '', uris: [], attributes: {} }, named('bob')]);
  await server.controls.disturbBook({ request: 'addressbook-fetch', what: 'empty', times: 1 });
  await done((answer) => phone.refresh(answer));
  expect(phone.contacts).toEqual([]);
  await server.controls.disturbBook({ request: 'addressbook-fetch', what: 'groups only', times: 1 });
  await done((answer) => phone.refresh(answer));
  expect([phone.contacts, phone.groups.length]).toEqual([[], 1]);
  await server.controls.disturbBook({ request: 'addressbook-fetch', what: '503 Busy', times: 1 });
  expect(await done((answer) => phone.refresh(answer))).toBe('503 Busy');
  await done((answer) => phone.refresh(answer));
  expect(phone.contacts).toHaveLength(2);
  expect(heard.filter((one) => one.includes('deleted'))).toEqual([]);
});
