import { afterEach, expect, test, vi } from 'vitest';
import { addressOf, type Handset, openTown, PASSWORD, type Town } from './kit';

const ALICE = addressOf('alice');
const BOB = addressOf('bob');

afterEach(() => void vi.useRealTimers());

/** Whether the server brings to any phone what is sent to somebody. */
async function isReached({ server }: Town, receiver: string): Promise<boolean> {
  const message = { sender: addressOf('carol'), receiver, contentType: 'text/plain', content: 'Are you there?' };
  const id = await server.controls.injectMessage(message);
  const frames = await server.controls.relayLog();
  return frames.some(({ direction, frame }) => direction === 'to client' && JSON.stringify(frame).includes(id));
}

/** Two accounts on one phone, the second one signed in, and something of everything that is kept for an account. */
async function phoneOfBobAndAlice(town: Town): Promise<Handset> {
  const phone = await town.signIn('bob');
  await phone.nuvra.switchAccount(ALICE, PASSWORD);
  await expect.poll(() => phone.nuvra.state.accountId).toBe(ALICE);
  await phone.registered();
  const { files, keyValue } = phone.platform;
  for (const account of [ALICE, BOB]) {
    const message = 'insert into messages (account, msg_id, from_uri, to_uri) values (?, ?, ?, ?)';
    await phone.nuvra.ExecuteQuery(message, [account, 'received', 'carol', account]);
    await phone.nuvra.ExecuteQuery(message, [account, 'in a room', 'carol', 'room']);
    await phone.nuvra.ExecuteQuery('insert into contacts_groups (account, group_id) values (?, ?)', [account, 'group']);
    await keyValue.set(`keyArchive:${account}:0123456789ABCDEF`, 'a key');
    await keyValue.set(`conversationRemoveFloor.${account}`, '1');
    await phone.nuvra._writeAppStateNamespace(account, 'location', { shares: ['bob'] });
    await files.makeFolder(`${files.documents}/${account}`);
    await files.writeText(`${files.documents}/${account}/photo`, 'a photo');
  }
  return phone;
}

/** Where the phone still has something of an account. */
async function tracesOf(account: string, { nuvra, platform: { files, keyValue } }: Handset): Promise<string[]> {
  const traces = (await keyValue.keys()).filter((key) => key.includes(account));
  for (const table of ['accounts', 'contacts', 'contacts_groups', 'messages']) {
    const { rows } = await nuvra.ExecuteQuery(`select 1 from ${table} where account = ?`, [account]);
    if (rows.length > 0) traces.push(table);
  }
  if (Object.keys(await nuvra._readAppState(account)).length > 0) traces.push('app state');
  const names = (await files.list(files.documents)).map(({ name }) => name);
  return [...traces, ...names.filter((name) => name.includes(account))];
}

test('who signs out is not reached any more, and finds the password filled in', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  expect(await isReached(town, ALICE)).toBe(true);
  alice.nuvra.logout();
  await alice.shows('Sign in to continue');
  await expect.poll(() => isReached(town, ALICE)).toBe(false);
  expect(alice.nuvra.state.connection?.state).toBe('ready');

  await alice.reopen();
  await alice.shows('Sign in to continue');
  await expect
    .poll(() => alice.nuvra.state.serversAccounts['alpha.test'])
    .toEqual({ account: ALICE, password: PASSWORD });
  expect(alice.nuvra.state.accountId).toBe('');
});

test('a deleted account leaves nothing on the phone, and takes nothing of the others along', async () => {
  const town = await openTown();
  const phone = await phoneOfBobAndAlice(town);
  const { files } = phone.platform;
  const track = 'nuvra-track-Carol-20260305-120000.kml';
  const handedOut = [track, '2026-03-05_12-00-00-nuvra-logs-alice.txt', 'forwarded-1'];
  for (const name of handedOut) await files.writeText(`${files.caches}/${name}`, 'whom alice has met, and where');
  const ofBob = await tracesOf(BOB, phone);
  expect(ofBob).toEqual(expect.arrayContaining(['accounts', 'contacts_groups', 'messages', BOB, `logs.${BOB}.txt`]));
  const long = 'update messages set content = ? where account = ?';
  await phone.nuvra.ExecuteQuery(long, ['secret'.repeat(9000), ALICE]);
  await phone.nuvra.deleteAccount();
  expect(await tracesOf(ALICE, phone)).toEqual([]);
  const { rows } = await phone.nuvra.ExecuteQuery('pragma freelist_count'); // whose pages keep what stood there
  expect(rows.item(0)).toEqual({ freelist_count: 0 });
  expect(await tracesOf(BOB, phone)).toEqual(ofBob);
  expect((await files.list(files.caches)).filter(({ name }) => handedOut.includes(name))).toEqual([]);
  await expect.poll(() => isReached(town, ALICE)).toBe(false);
  await phone.shows('Sign in to continue');
  expect(Object.keys(phone.nuvra.state.accountPasswords)).toEqual([BOB]);
});

test('work that is done when its account has gone leaves no mark of it', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  let finish = (): void => undefined;
  const work = phone.nuvra._onceForAccount('moved.', () => new Promise((done) => (finish = done)));
  await phone.nuvra.deleteAccount();
  finish();
  await work;
  expect(await tracesOf(ALICE, phone)).toEqual([]);
});

test('nobody gets past an account that is still being deleted', async () => {
  const town = await openTown();
  const phone = await phoneOfBobAndAlice(town);
  const ofBob = await tracesOf(BOB, phone);
  const deleted = phone.nuvra.deleteAccount();
  await phone.nuvra.switchAccount(BOB, PASSWORD);
  expect(phone.nuvra._switchInProgress).toBe(false);
  await deleted;
  expect(await tracesOf(ALICE, phone)).toEqual([]);
  expect(await tracesOf(BOB, phone)).toEqual(ofBob);
  await phone.shows('Sign in to continue');
});

test('a wiped phone keeps only the other accounts, and can be signed in again', async () => {
  const town = await openTown();
  const phone = await phoneOfBobAndAlice(town);
  expect(await isReached(town, ALICE)).toBe(true);
  await expect.poll(() => phone.phone.view().badge).toBe(1);
  const { files } = phone.platform;
  const picked = [files.caches, files.documents].map((folder) => `${folder}/${crypto.randomUUID()}`);
  for (const folder of picked) {
    await files.makeFolder(folder);
    await files.writeText(`${folder}/scan.jpg`, 'a passport');
  }
  await phone.nuvra.wipe_device();
  expect(await Promise.all(picked.map(files.exists))).toEqual([false, false]);
  expect(phone.phone.view().badge).toBe(0);
  expect(await tracesOf(ALICE, phone)).toEqual([]);
  expect(await phone.platform.keyValue.keys()).toEqual([]);
  await expect.poll(() => isReached(town, ALICE)).toBe(false);
  await phone.shows('Sign in to continue');
  await phone.nuvra.handleSignIn(BOB, PASSWORD);
  await phone.registered();
  expect(await tracesOf(BOB, phone)).toContain('messages');
});

test.each(['deleteAccount', 'wipe_device'] as const)(
  'when the app is killed in the middle of %s, its next start does the rest',
  async (leave) => {
    const town = await openTown();
    const phone = await phoneOfBobAndAlice(town);
    const isHalfDone = new Promise<void>((reached) => {
      vi.spyOn(phone.nuvra, 'deleteContactsSQL').mockImplementation(() => new Promise(() => reached()));
    });
    void phone.nuvra[leave]();
    await isHalfDone;
    phone.kill();
    await phone.open();
    await phone.shows('Sign in to continue');
    expect(await tracesOf(ALICE, phone)).toEqual([]);
    expect(await tracesOf(BOB, phone)).toEqual(expect.arrayContaining(['accounts', 'messages', BOB]));
  },
);

test('what a full phone has no room to delete goes at its next start, and until then nobody calls it deleted', async () => {
  const town = await openTown();
  const phone = await phoneOfBobAndAlice(town);
  await phone.nuvra.ExecuteQuery(
    `create temp trigger full before delete on messages begin select raise(abort, 'No space left'); end`,
  );
  await phone.nuvra.wipe_device();
  expect(phone.nuvra.state).toMatchObject({
    infoModalVisible: true,
    infoModalTitle: 'Not everything is deleted yet',
  });
  expect(await tracesOf(ALICE, phone)).toEqual(['messages']);
  await phone.nuvra.ExecuteQuery('drop trigger full');
  await phone.reopen();
  await phone.shows('Sign in to continue');
  await expect.poll(() => tracesOf(ALICE, phone)).toEqual([]);
  expect(await tracesOf(BOB, phone)).toEqual(expect.arrayContaining(['accounts', 'messages', BOB]));
});

test('a note of a deletion that stayed by mistake harms nobody who has signed in again', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const { keyValue } = alice.platform;
  let note = '';
  vi.spyOn(keyValue, 'removeMany').mockImplementation(async () => {
    note = (await keyValue.get('deletionUnderway')) ?? '';
  });
  await alice.nuvra.deleteAccount();
  expect(note).toContain(ALICE);
  await alice.nuvra.handleSignIn(ALICE, PASSWORD);
  await alice.registered();
  await alice.reopen();
  await alice.registered();
  expect(await alice.platform.keyValue.get('deletionUnderway')).toBeNull();
});

test('nothing goes on for an account that has left while the server refused it', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const { controls } = town.server;
  const attempts = async (): Promise<number> =>
    (await controls.relayLog()).filter(({ frame }) => JSON.stringify(frame).includes('account-register')).length;
  await controls.disturbRegistrations({ reason: '503 Service Unavailable' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  alice.nuvra.connectToNuvraServer(true, 'test');
  await expect.poll(() => alice.nuvra.registrationRetryTimer).not.toBeNull();
  alice.nuvra.logout();
  const before = await attempts();
  await vi.advanceTimersByTimeAsync(180_000);
  expect(await attempts()).toBe(before);
  expect(alice.nuvra.state).toMatchObject({ accountId: '', registrationState: null });
});
