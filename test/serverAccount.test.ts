import { afterEach, expect, test, vi } from 'vitest';
import { RawClient } from '../server/testing/RawClient';
import { addressOf, type Handset, openTown, PASSWORD } from './kit';
import { keysOf } from './kit/people';

const NEW_PASSWORD = 'Better2x';

/** The phones' timers run on, and can be moved ahead. */
const holdClock = (): void => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
};
afterEach(() => void vi.useRealTimers());

const pending = ({ nuvra }: Handset): object => nuvra.state.accountSetting['pendingServerSettings'] ?? {};

test('an e-mail address changed while the server is away reaches it after a restart', async () => {
  holdClock();
  const { server, signIn } = await openTown();
  const alice = await signIn('alice');
  await server.controls.disturbHttp({ path: '/settings', what: { status: 503 } });
  await expect(alice.nuvra.setServerEmail('alice@example.org')).rejects.toThrow('503');
  alice.kill();
  await server.controls.calmDown();
  await alice.open();
  await alice.registered();
  await expect.poll(() => alice.nuvra._reconciliationTimer).not.toBeNull();
  expect(alice.nuvra.state.accountInfo?.email).toBeUndefined();

  vi.advanceTimersByTime(60_000);
  await expect.poll(() => alice.nuvra.state.accountInfo?.email).toBe('alice@example.org');
  expect(pending(alice)).toEqual({});
  expect(alice.nuvra._reconciliationTimer).toBeNull();
});

test('what the server refuses is shown, and not tried again', async () => {
  const { server, signIn } = await openTown();
  const alice = await signIn('alice');
  await server.controls.disturbHttp({ path: '/settings', method: 'POST', what: { status: 400 }, times: 1 });
  await expect(alice.nuvra.setServerCallerId('+31201234567')).rejects.toThrow('400');
  await expect.poll(() => alice.nuvra.state.navbarSystemMessage).toBe('The server refused the caller id');
  expect(pending(alice)).toEqual({});

  await expect(alice.nuvra.setServerEmail('no address')).rejects.toThrow('Invalid email address');
  expect(pending(alice)).toEqual({});
});

test('an old value that fails late does not take the place of a newer one', async () => {
  const { signIn } = await openTown();
  const alice = await signIn('alice');
  await alice.nuvra._queuePendingServerSetting(alice.address, 'email', 'new@example.org');
  await alice.nuvra._retryServerSettingLater(alice.address, 'email', 'old@example.org', new Error('No answer'));
  await alice.nuvra._clearPendingServerSetting(alice.address, 'email', 'old@example.org');
  expect(pending(alice)).toMatchObject({ email: { value: 'new@example.org' } });
});

test('of two values the server keeps the later one, however slow it was with the first', async () => {
  const { server, signIn } = await openTown();
  const alice = await signIn('alice');
  await server.controls.disturbHttp({ path: '/settings', method: 'POST', what: { delayMs: 300 }, times: 1 });
  await Promise.all(['first@example.org', 'second@example.org'].map((email) => alice.nuvra.setServerEmail(email)));
  await expect.poll(() => alice.nuvra._accountInfoInFlight).toBe(false);
  expect(await alice.nuvra.refreshAccountInfo({ force: true })).toMatchObject({ email: 'second@example.org' });
  expect(pending(alice)).toEqual({});
});

test('a caller id is kept as the telephone network dials it', async () => {
  const { signIn } = await openTown();
  const alice = await signIn('alice');
  await alice.nuvra.setServerCallerId(' +31201234567 ');
  expect(alice.nuvra.state.accountInfo?.pstn?.caller_id).toBe('0031201234567');
  expect(alice.nuvra.state.accountSetting['serverPstnSettings']).toMatchObject({ caller_id: '0031201234567' });
});

test('an answer about one account is not taken for another that has signed in since', async () => {
  const { server, signIn } = await openTown();
  const phone = await signIn('alice');
  await phone.nuvra.setServerEmail('alice@example.org');
  await server.controls.disturbHttp({ path: '/settings', method: 'GET', what: { delayMs: 300 }, times: 1 });
  const late = phone.nuvra.refreshAccountInfo({ force: true });
  await phone.nuvra.switchAccount(addressOf('bob'), PASSWORD);
  await late;
  await expect.poll(() => phone.nuvra.state.accountInfo?.account).toBe(addressOf('bob'));
  expect(phone.nuvra.state.email).toBe(addressOf('bob'));
});

test('what is changed while the server still tells how things were is seen all the same', async () => {
  const { signIn } = await openTown();
  const { nuvra, platform } = await signIn('alice');
  await expect.poll(() => nuvra.state.accountInfo).not.toBeNull();
  const { http } = platform;
  const request = http.request.bind(http);
  let arrive = (): void => undefined;
  const underway = new Promise<void>((resolve) => (arrive = resolve));
  const answered = new Promise<void>((reached) => {
    vi.spyOn(http, 'request').mockImplementation(async (url, options) => {
      const answer = await request(url, options);
      if (options?.method !== 'GET' || answer.status !== 200) return answer;
      reached();
      await underway;
      return answer;
    });
  });
  const asked = nuvra.refreshAccountInfo({ force: true });
  await answered;
  await Promise.all([nuvra.setServerCallerId('+31201234567'), nuvra.setServerEmail('alice@example.org')]);
  arrive();
  expect(await asked).toMatchObject({ email: 'alice@example.org', pstn: { caller_id: '0031201234567' } });
  expect(nuvra.state.email).toBe('alice@example.org');
});

test('who mistypes the password at first is not kept without the account’s data', async () => {
  const { server, newPhone } = await openTown();
  const alice = await newPhone('alice');
  await server.controls.disturbHttp({ path: '/settings', method: 'GET', what: { delayMs: 60_000 }, times: 1 });
  await alice.nuvra.handleSignIn(alice.address, NEW_PASSWORD);
  await alice.shows('Wrong account or password');
  await expect.poll(() => alice.nuvra._accountInfoInFlight).toBe(true);
  await alice.nuvra.handleSignIn(alice.address, PASSWORD);
  await alice.registered();
  await server.controls.calmDown();
  await expect.poll(() => alice.nuvra.state.accountInfo?.account).toBe(alice.address);
  expect(alice.nuvra.state).toMatchObject({ accountInfoError: null, registerErrorCode: null });
});

test('what the server says of an account is not taken in half, when it signs out meanwhile', async () => {
  const { signIn } = await openTown();
  const { address, nuvra } = await signIn('alice');
  const history = vi.spyOn(nuvra, 'processServerCallHistory');
  let settingsAreFree = (): void => undefined;
  const others = new Promise<void>((done) => (settingsAreFree = done));
  void nuvra._accountTurns.take('settings', () => others);
  const taken = nuvra._takeAccountInfo(address, { call_history: { placed: [], received: [] } });
  nuvra.logout();
  settingsAreFree();
  await taken;
  expect(history).not.toHaveBeenCalled();
});

test('a new password is in force on the server and here', async () => {
  const { server, signIn } = await openTown();
  const alice = await signIn('alice');
  await expect(alice.nuvra.changeSipPassword('weak')).rejects.toThrow('at least 6 characters');
  await alice.nuvra.changeSipPassword(NEW_PASSWORD);
  await expect.poll(() => alice.nuvra.state.navbarSystemMessage).toBe('Password successfully changed');
  const other = await RawClient.connect(server, 'alice');
  await expect(other.register(PASSWORD, 'other')).rejects.toThrow('904');
  await other.register(NEW_PASSWORD, 'other');
  await alice.reopen();
  await alice.registered();
});

test.each(['goes on', 'is killed at once'])(
  'a phone that is new after a change of the password finds the private key, when the app that changed it %s',
  async (fate) => {
    holdClock();
    const { newPhone, signIn } = await openTown();
    const alice = await signIn('alice');
    const leftOnServer = (): string | null => alice.nuvra._keyStoreGet().escrow.etag;
    await expect.poll(leftOnServer).toBeTruthy();
    const outdated = leftOnServer();

    await alice.nuvra.changeSipPassword(NEW_PASSWORD);
    if (fate === 'goes on') vi.advanceTimersByTime(5000);
    else {
      alice.kill();
      await alice.open();
    }
    await expect.poll(() => ![null, outdated].includes(leftOnServer())).toBe(true);

    const tablet = await newPhone('alice', { phone: 'tablet' });
    await tablet.nuvra.handleSignIn(alice.address, NEW_PASSWORD);
    await expect.poll(() => tablet.nuvra.state.keys?.private).toBe(keysOf('alice').private);
  },
);

test('the deletion of an account is asked for, seen at once, and withdrawn', async () => {
  const { signIn } = await openTown();
  const { nuvra } = await signIn('alice');
  const answer = await nuvra.requestServerDeleteAccount();
  const shown = (): unknown => nuvra.state.accountInfo?.delete_request?.client_request_id;
  await expect.poll(shown).toBe(answer.client_request_id);
  expect((await nuvra.refreshAccountInfo({ force: true }))?.delete_request).toMatchObject({
    client_request_id: answer.client_request_id,
    requester_entity: { platform: 'android' },
  });
  expect(await nuvra.abortServerDeleteAccount()).toEqual({ changed: true });
  await expect.poll(shown).toBeUndefined();
  expect(nuvra.state.accountSetting['deleteRequest']).toEqual({});
});
