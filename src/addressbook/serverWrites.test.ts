import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { idleConnection } from '../../test/idleConnection';
import { offlineAccount, OWN } from '../../test/offlineAccount';
import type { Nuvra } from '../core/Nuvra';
import type { AddressBook, Connection, Done, ServerContact } from '../nuvrartc/types';
import { writeContact } from './writeContact';

/** The server's answers come when the test says so. */
async function withBook(): Promise<{ nuvra: Nuvra; book: AddressBook; written: ServerContact[] }> {
  const { nuvra } = await offlineAccount();
  const written: ServerContact[] = [];
  const take = (contact: ServerContact, done: Done): void => {
    written.push(contact);
    done();
  };
  const none = (): undefined => undefined;
  const writes = { addContact: take, updateContact: take, addGroup: take, updateGroup: take };
  const reads = { getContact: none, getContactOnServer: none, getGroup: none };
  const book = { ...writes, ...reads, contacts: [], groups: [] };
  nuvra.setState({
    addressBookServer: true,
    connection: { state: 'ready', addressbook: book, close: none, removeAllListeners: none } as unknown as Connection,
    registrationState: 'registered',
  });
  nuvra._abServerFetched = true;
  return { nuvra, book: book as unknown as AddressBook, written };
}

test('nothing is written before the account is registered and its book was seen', async () => {
  const { nuvra } = await withBook();
  const log = vi.spyOn(console, 'log');
  const write = vi.fn<(done: Done) => void>((done) => done());
  nuvra._abServerFetched = false;
  expect(await nuvra._abExec('addContact bob', write)).toBe(false);
  nuvra._abServerFetched = true;
  nuvra.setState({ registrationState: 'failed' });
  expect(await nuvra._abExec('addContact bob', write)).toBe(false);
  nuvra.setState({ registrationState: 'registered' });
  expect(await nuvra._abExec('addContact bob', write)).toBe(true);
  nuvra.setState({ addressBookServer: false });
  expect(await nuvra._abExec('addContact bob', write)).toBe(false);
  expect(write).toHaveBeenCalledOnce();
  expect(nuvra._abWrites.failed).toBe(3); // whoever counts learns that something is left to be done
  const lines = log.mock.calls.map((line) => line.join(' ')).join('\n');
  expect(lines).toContain(`writes BLOCKED for ${OWN} — no server snapshot yet`);
  expect(lines).toContain('deferred - writes not ready (registered=false connReady=true serverFetched=true)');
});

test('a write that nobody answers is over after 20 s, and a late answer changes nothing', async () => {
  const { nuvra } = await withBook();
  vi.useFakeTimers();
  let answer: Done = () => undefined;
  const written = nuvra._abExec('updateContact bob', (done) => {
    answer = done;
  });
  expect(nuvra._abWrites.underway).toBe(1);
  await vi.advanceTimersByTimeAsync(20_000);
  expect(await written).toBe(false);
  answer();
  expect(nuvra._abWrites).toMatchObject({ underway: 0, failed: 1 });
  vi.useRealTimers();
});

test('what is written says why, and who has written it', async () => {
  const { book, nuvra, written } = await withBook();
  nuvra._abInstallOriginStamping(book);
  nuvra._abInstallOriginStamping(book);
  const bob = { id: 'b', name: 'Bob', uris: [], attributes: { muted: true } };
  await nuvra._abExecWhy('repair', 'updateContact bob', (done) => book.updateContact(bob, done));
  expect(written).toHaveLength(1);
  expect(written[0]!.attributes).toMatchObject({ muted: true, modified_by: nuvra.deviceId, modified_reason: 'repair' });
});

test('what the phone keeps of an address book is not that of the next account', async () => {
  const { nuvra, phone } = await offlineAccount();
  await changeState(nuvra, { connection: idleConnection() });
  const kept = nuvra._abDumpHistory();
  nuvra.resetState();
  await kept;
  expect(await phone.files.list(`${nuvra._abDumpDir(OWN)}/history`)).toEqual([]);
});

test.each([
  ['meanwhile', false],
  ['just before', true],
])('what is written to one of two contacts reaches the other when a device makes them one %s', async (_, isBefore) => {
  const { book, nuvra, written } = await withBook();
  const bob = { ...nuvra.newContact('bob@beta.test', 'Bobby')!, remote_id: 'first' };
  await nuvra.loadNuvraContacts('test');
  await nuvra.saveNuvraContact(bob.uri, bob, 'addressbook-migrate');
  const held = { ...bob };
  const { updateContact } = book;
  book.updateContact = (contact, done) => {
    if (contact.id !== 'first') return updateContact(contact, done);
    const refused = Object.assign(new Error('404 Not found'), { retryable: false });
    void relink().then(() => done(refused));
  };
  const relink = (): Promise<boolean> =>
    nuvra.changeContact(bob.id, () => ({ remote_id: 'second' }), 'addressbook-foldlink');
  if (isBefore) await relink();
  expect(await writeContact(nuvra, held)).toBe('done');
  expect(written).toMatchObject([{ id: 'second', name: 'Bobby' }]);
});
