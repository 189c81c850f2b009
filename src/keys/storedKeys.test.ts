import { beforeEach, expect, test, vi } from 'vitest';
import { keysOf } from '../../test/kit/people';
import { OWN, type OfflineAccount, offlineAccount } from '../../test/offlineAccount';

const old = { public: keysOf('alice').public, private: keysOf('alice').private };
const next = { public: keysOf('bob').public, private: keysOf('bob').private };

let phone: OfflineAccount;
beforeEach(async () => {
  phone = await offlineAccount();
  await phone.nuvra.ExecuteQuery("insert into accounts (account) values (?), ('carol@alpha.test')", [OWN]);
});

const stored = async (): Promise<string> => {
  const [hidden] = await phone.values(`select private_key from accounts where account = '${OWN}'`);
  expect(hidden).not.toContain('PRIVATE KEY');
  return phone.phone.secrets.reveal(String(hidden));
};

test('a new pair is in use at once, and messages that no key opened are tried again', async () => {
  const { message, nuvra, values } = phone;
  await message('closed', 'bob@alpha.test', { encrypted: 3 });
  await message('theirs', 'bob@alpha.test', { encrypted: 3, account: 'carol@alpha.test' });
  nuvra.sentPublicKeyUris.add('dora@beta.test');
  expect(await nuvra.savePrivateKey(old, 'generated')).toBe(true);
  expect(nuvra.state).toMatchObject({ keys: old, keyStatus: { existsLocal: true } });
  expect(nuvra.sentPublicKeyUris.size).toBe(0);
  expect(await stored()).toBe(old.private);
  expect(await values('select encrypted from messages order by msg_id')).toEqual([1, 3]);
});

test('the old pair stays until it is set aside', async () => {
  const { nuvra, phone: platform } = phone;
  await nuvra.savePrivateKey(old, 'generated');
  const set = vi.spyOn(platform.keyValue, 'set').mockRejectedValueOnce(new Error('No space left'));
  expect(await nuvra.savePrivateKey(next, 'imported')).toBe(false);
  expect(set).toHaveBeenCalledOnce();
  expect([await stored(), nuvra.state.keys]).toEqual([old.private, old]);

  expect(await nuvra.savePrivateKey(next, 'imported')).toBe(true);
  expect(await stored()).toBe(next.private);
  const kept = (await platform.keyValue.keys()).filter((key) => key.startsWith('key'));
  expect(kept.map((key) => key.split(':')[0])).toEqual(['keyArchive', 'keyinfo']);
});

test('an account without a row keeps no keys', async () => {
  await phone.nuvra.ExecuteQuery('delete from accounts');
  expect(await phone.nuvra.savePrivateKey(old, 'generated')).toBe(false);
  expect(phone.nuvra.state.keys).toBeNull();
});
