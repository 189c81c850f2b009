// @vitest-environment node
import { expect, test } from 'vitest';
import { loginResponse, passwordHash } from '../../src/nuvrartc/wire';
import { md5 } from '../accounts/digest';
import { RawClient } from '../testing/RawClient';
import { ALICE, BOB, town } from '../testing/town';

const place = town();

test.each([
  ['alice', 'wrong'],
  ['nobody', 'secret'],
])('%s with the password "%s" is refused', async (name, password) => {
  const client = await RawClient.connect(place.server, name);
  await expect(client.register(password)).rejects.toThrow('904');
  await expect(client.sync()).rejects.toThrow('401');
});

test('an overheard login is good for nobody else, and for no second time', async () => {
  const alice = await RawClient.connect(place.server, 'alice');
  const who = { account: ALICE, display_name: '', device_id: 'phone', device_name: '' };
  const { nonce = '' } = await alice.ask('account-register', who);
  const proof = { account: ALICE, passwordHash: passwordHash(md5, ALICE, 'secret'), nonce, clientNonce: 'c' };
  const login = { nonce, client_nonce: 'c', response: loginResponse(md5, proof) };

  const mallory = await RawClient.connect(place.server, 'alice');
  await mallory.ask('account-register', who);
  await expect(mallory.ask('account-register', { ...who, login })).rejects.toThrow('904');
  await alice.ask('account-register', { ...who, login });
  await expect(alice.ask('account-register', { ...who, login })).rejects.toThrow('904');
});

test("a newer socket of the same device takes the older one's place", async () => {
  const [older, newer, bob] = [await place.signIn('alice'), await place.signIn('alice'), await place.signIn('bob')];
  await bob.say(ALICE, 'hello');
  await newer.hears('incoming-message');
  await older.settle();
  expect(older.events).toEqual([]);

  older.socket.terminate();
  await bob.say(ALICE, 'still there?');
  await newer.hears('incoming-message', 2);
});

test('who leaves hears nothing more on that socket, and others do', async () => {
  const [alice, bob] = [await place.signIn('alice'), await place.signIn('bob')];
  await alice.ask('connection-remove-account', { account: ALICE });
  await bob.say(ALICE, 'hello');
  await alice.settle();
  expect(alice.events).toEqual([]);
  await expect(alice.say(BOB, 'hello')).rejects.toThrow('401');
});
