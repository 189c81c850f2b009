import { afterEach, expect, test, vi } from 'vitest';
import { rowsOf } from '../src/foundation/database';
import type { Call } from '../src/nuvrartc/types';
import { changeState } from './changeState';
import { addressOf, type Handset, openTown, PASSWORD, say } from './kit';
import { keysOf } from './kit/people';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const status = ({ nuvra }: Handset): string | undefined => nuvra.state.status?.msg;

test('who signs in once is at home after every start, and the password is nowhere to be read', async () => {
  const town = await openTown();
  const alice = await town.newPhone('alice');
  await alice.shows('Sign in to continue');
  const notice = vi.spyOn(alice.nuvra, 'postSystemNotification');
  await alice.nuvra.handleSignIn('Alice@Alpha.test', PASSWORD);
  await alice.registered();
  expect(notice).toHaveBeenCalledWith('Registered on server');
  expect(alice.nuvra.currentRoute).toBe('/ready');
  const stored = rowsOf(await alice.nuvra.ExecuteQuery('select account, password, server, active from accounts'));
  expect(stored).toMatchObject([{ account: alice.address, server: 'alpha.test', active: '1' }]);
  expect(stored[0]!['password']).not.toContain(PASSWORD);
  const { files } = alice.platform;
  expect(await files.readText(`${files.documents}/logs.${alice.address}.txt`)).not.toContain(PASSWORD);

  await alice.reopen();
  await alice.registered();
  expect(alice.nuvra.currentRoute).toBe('/ready');
  expect(alice.text()).not.toContain('Sign in');
});

test('a name that the app has made of the address replaces none that the server knows', async () => {
  const town = await openTown();
  const address = 'robert@alpha.test';
  await town.server.controls.seedAccount({ address, password: PASSWORD, displayName: 'Robert Smith' });
  const carol = await town.signIn('carol');
  const phone = await town.newPhone('bob');
  await phone.nuvra.handleSignIn(address, PASSWORD);
  await phone.registered();
  const isCalled = async (name: string): Promise<void> => {
    await say(phone, carol.address, 'hi');
    await expect.poll(() => carol.nuvra.lookupContact(address)?.name).toBe(name);
  };
  await isCalled('Robert Smith');
  await phone.reopen();
  await phone.registered();
  await isCalled('Robert Smith');
});

test('a server that is overloaded is asked again after 2, 4 and 8 seconds', async () => {
  const town = await openTown();
  const alice = await town.newPhone('alice');
  await town.server.controls.disturbRegistrations({ reason: '503 Service Unavailable', times: 3 });
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  void alice.nuvra.handleSignIn(alice.address, PASSWORD);
  for (const seconds of [2, 4, 8]) {
    await expect.poll(() => alice.nuvra.registrationRetryTimer).not.toBeNull();
    expect(status(alice)).toBe('Sign In failed: 503 Service Unavailable');
    await vi.advanceTimersByTimeAsync(seconds * 1000 - 500); // waiting for the failure has taken some of it
    expect(alice.nuvra.registrationRetryTimer).not.toBeNull();
    await vi.advanceTimersByTimeAsync(500);
  }
  await alice.registered();
  expect(alice.nuvra.registrationRetryCount).toBe(0);
});

test('a wrong password is told and not tried again; the right one signs in', async () => {
  const town = await openTown();
  const alice = await town.newPhone('alice');
  await alice.nuvra.handleSignIn(alice.address, 'Secret2x');
  await alice.shows('Sign In failed: Wrong account or password');
  expect(alice.nuvra.registrationRetryTimer).toBeNull();
  expect(alice.nuvra.state).toMatchObject({ account: null, registrationState: null });
  await alice.nuvra.handleSignIn(alice.address, PASSWORD);
  await alice.registered();
});

test('after a sign-in that failed, another account gets nothing of the first one', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  await phone.nuvra.ExecuteQuery(`update accounts set last_sync_id = 'hers'`);
  phone.nuvra.logout();
  await phone.shows('Sign in to continue');
  await phone.nuvra.handleSignIn(phone.address, 'Secret2x');
  await phone.shows('Wrong account or password');
  await expect.poll(() => phone.nuvra.state.lastSyncId).toBe('hers');

  const bob = addressOf('bob');
  await phone.nuvra.handleSignIn(bob, PASSWORD);
  await phone.registered();
  const asked = async (): Promise<string[]> =>
    (await town.server.controls.relayLog())
      .map(({ frame }) => JSON.stringify(frame))
      .filter((frame) => frame.includes('account-sync-conversations') && frame.includes(bob));
  await expect.poll(asked).toHaveLength(1);
  expect((await asked())[0]).toContain('"last_id":null');
  await expect.poll(() => phone.nuvra.state.keys?.private).toBe(keysOf('bob').private);
});

test('who has changed the password on another phone is told at home why nothing comes any more', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  alice.kill();
  await town.server.controls.seedAccount({ address: alice.address, password: 'Better2x' });
  await alice.open();
  await alice.shows('Your password was changed');
  expect(alice.nuvra.currentRoute).toBe('/ready');
  alice.nuvra.selectChatContact('echo@alpha.test');
  await alice.shows(/No messages yet.*Your password was changed/);
});

test('a look at another server does not stand in the way of signing in at the own one', async () => {
  const town = await openTown();
  const alice = await town.newPhone('alice');
  await alice.nuvra.lookupNuvraServer('beta.test', true);
  await expect.poll(() => alice.nuvra.state.NuvraServerStatus).toBe('Server connection successful');
  await alice.nuvra.handleSignIn(alice.address, PASSWORD);
  await alice.registered();
  expect(alice.nuvra.state.nuvraDomain).toBe('alpha.test');
});

test('a server chosen for another domain is connected to, also when it is the same one', async () => {
  const town = await openTown();
  const phone = await town.newPhone('alice');
  await phone.nuvra.lookupNuvraServer('beta.test', false, true);
  await expect.poll(() => phone.nuvra.state.connection?.state).toBe('ready');
  expect(phone.nuvra.state.nuvraDomain).toBe('beta.test');
});

test('a verified account that gets no answer is registered anew after ten seconds', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  await town.server.controls.disturbRegistrations({ times: 1 });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const failed = vi.spyOn(alice.nuvra, 'showRegisterFailure');
  alice.nuvra.connectToNuvraServer(true, 'test');
  await expect.poll(() => alice.nuvra.registrationFailureTimer).not.toBeNull();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(failed).toHaveBeenCalledExactlyOnceWith('Register timeout');
  await alice.registered();
});

test('whoever has just signed up is signed in, and the first of their own contacts', async () => {
  const town = await openTown();
  const phone = await town.newPhone('alice');
  const id = 'erin@alpha.test';
  const email = 'erin@mail.test';
  await town.server.controls.seedAccount({ address: id, password: PASSWORD, email });
  await phone.nuvra.handleEnrollment({ id, password: PASSWORD, displayName: 'Erin', email });
  expect(phone.nuvra.currentRoute).toBe('/ready');
  await phone.registered();
  expect(phone.nuvra.state).toMatchObject({ accountId: id, enrollment: false });
  await expect.poll(() => phone.nuvra.lookupContact(id)).toMatchObject({ name: 'Erin', email });
});

test('a sign-up that the server answers late takes over from who has signed in meanwhile', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  const id = 'erin@alpha.test';
  await town.server.controls.seedAccount({ address: id, password: PASSWORD });
  await phone.nuvra.handleEnrollment({ id, password: PASSWORD, displayName: 'Erin' });
  await expect.poll(() => phone.nuvra.state.account?.id).toBe(id);
  await phone.registered();
  expect(phone.nuvra.state).toMatchObject({ accountId: id, displayName: 'Erin' });
});

test('a sign-up that came to nothing leaves no mark on who signs in next', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  const own = (): unknown => phone.nuvra.lookupContact(phone.address)?.email;
  await expect.poll(own).toBeDefined();
  await phone.nuvra.refreshAccountInfo({ force: true });
  await expect.poll(own).toBe(phone.address);
  phone.nuvra.logout();
  const erin = { id: 'erin@alpha.test', password: PASSWORD, displayName: 'Erin', email: 'erin@mail.test' };
  await phone.nuvra.handleEnrollment(erin);
  await expect.poll(() => status(phone)).toBe('Sign In failed: Wrong account or password');

  const saved = vi.spyOn(phone.nuvra, 'saveNuvraContact');
  await phone.nuvra.switchAccount(phone.address, PASSWORD);
  await expect.poll(() => phone.nuvra.state.accountId).toBe(phone.address);
  await phone.registered();
  await expect.poll(own).toBe(phone.address);
  expect(saved.mock.calls.map(([, , origin]) => origin)).not.toContain('enrollment');
});

test('however long the network was gone, the account is back as soon as it is', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  alice.loseNetwork();
  await vi.advanceTimersByTimeAsync(40_000); // by now the tries are half a minute apart
  expect(alice.nuvra.state.registrationState).toBe('failed');
  alice.regainNetwork();
  await alice.registered();
});

test('a sign-in without a network says so, and succeeds once there is one', async () => {
  const town = await openTown();
  const alice = await town.newPhone('alice');
  alice.loseNetwork();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  await alice.nuvra.handleSignIn(alice.address, PASSWORD);
  await vi.advanceTimersByTimeAsync(15_000);
  await alice.shows('Sign In failed: Timeout');
  alice.regainNetwork();
  await alice.registered();
  expect(alice.nuvra.currentRoute).toBe('/ready');
});

test.each([
  ['goes on while its media flows', 'connected', 0],
  ['ends when they are gone too', 'failed', 1],
])('a call to somebody, when the server is lost, %s', async (_, iceConnectionState, ended) => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  const hangUp = vi.spyOn(alice.nuvra, 'hangupCall').mockReturnValue();
  const currentCall = { id: 'call', direction: 'outgoing', _pc: { iceConnectionState } };
  await changeState(alice.nuvra, { currentCall: currentCall as unknown as Call });
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.state.registrationState).toBe('failed');
  expect(hangUp).toHaveBeenCalledTimes(ended);
});
