import { beforeEach, expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { idleConnection } from '../../test/idleConnection';
import { keysOf } from '../../test/kit/people';
import { OWN, type OfflineAccount, offlineAccount, takeOver } from '../../test/offlineAccount';
import type { Nuvra } from '../core/Nuvra';
import type { Account, Connection, Done } from '../nuvrartc/types';

const BOB = 'bob@alpha.test';
const DORA = 'dora@beta.test';
const key = (name: 'alice' | 'bob' | 'carol'): string => keysOf(name).public.trim();

let nuvra: Nuvra;
let offline: OfflineAccount;
/** Addresses that were looked up. */
let lookups: string[];
/** Who was sent a key. */
let sent: string[];
let refusal: Error | null;

beforeEach(async () => {
  offline = await offlineAccount();
  nuvra = offline.nuvra;
  [lookups, sent, refusal] = [[], [], null];
  const account = {
    id: OWN,
    unregister: () => undefined,
    sendMessage: (to: string, _body: string, type: string, _options: object, done: Done) => {
      if (type === 'text/pgp-public-key') sent.push(to);
      done(refusal);
    },
  } as unknown as Account;
  const connection = idleConnection({ lookupPublicKey: (address) => void lookups.push(address) });
  await nuvra.loadNuvraContacts('test');
  await expect.poll(() => nuvra.state.contactsLoaded).toBe(true);
  const keys = { public: key('alice'), private: keysOf('alice').private };
  await changeState(nuvra, { account, connection, keys });
});

const keyOf = (address: string): string | null | undefined => nuvra.lookupContact(address)?.publicKey;

test.each([
  ['a private key', keysOf('bob').private],
  ['two keys', `${key('bob')}\n${key('carol')}`],
  ['a key with a text around it', `${key('bob')} Bye`],
  ['half a key', key('bob').slice(0, 800)],
  ['a damaged key', key('bob').replace(/\n[^]{60}/, '\n')],
])('%s is not taken for a public key', async (_, text) => {
  await nuvra.savePublicKey(BOB, key('carol'));
  await nuvra.savePublicKey(BOB, text, { unsolicited: true });
  expect(keyOf(BOB)).toBe(key('carol'));
});

test('a stranger who sends a key becomes a contact, unless strangers are refused or have no name', async () => {
  await nuvra.savePublicKey('Bob@alpha.test', key('bob'), { unsolicited: true });
  expect(keyOf(BOB)).toBe(key('bob'));
  await nuvra.savePublicKey('anonymous@anonymous.invalid', key('carol'), { unsolicited: true });
  await changeState(nuvra, ({ accountSetting }) => ({
    accountSetting: { ...accountSetting, privacy: { rejectNonContacts: true } },
  }));
  await nuvra.savePublicKey(DORA, key('carol'), { unsolicited: true });
  await nuvra.savePublicKey(BOB, key('carol'), { unsolicited: true });
  expect(nuvra.state.allContacts.map(({ uri }) => uri)).toEqual([BOB]);
  expect(keyOf(BOB)).toBe(key('carol'));
});

test('opening a chat makes no contact, and the first message asks again', async () => {
  const bob = nuvra.newContact(BOB)!;
  await changeState(nuvra, { selectedContact: bob });
  nuvra.lookupPublicKey(bob, { speculative: true });
  nuvra.lookupPublicKey(bob, { speculative: true });
  await nuvra.publicKeyReceived({ uri: BOB, publicKey: key('bob') });
  await changeState(nuvra);
  expect(nuvra.state).toMatchObject({ selectedContact: { publicKey: key('bob') }, allContacts: [] });
  nuvra.lookupPublicKey(bob);
  await nuvra.publicKeyReceived({ uri: BOB, publicKey: key('bob') });
  expect(lookups).toEqual([BOB, BOB]);
  expect(keyOf(BOB)).toBe(key('bob'));
});

test('a chat that is opened twice before there is a connection makes no contact either', async () => {
  const connecting = { ...nuvra.state.connection!, state: 'connecting' } as unknown as Connection;
  await changeState(nuvra, { connection: connecting });
  for (let times = 0; times < 2; times++) nuvra.lookupPublicKey(nuvra.newContact(BOB)!, { speculative: true });
  expect(lookups).toEqual([BOB, BOB]);
  for (const uri of lookups) await nuvra.publicKeyReceived({ uri, publicKey: key('bob') });
  expect(nuvra.state.allContacts).toEqual([]);
});

test('somebody without a key is asked about again half a minute later', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    const bob = nuvra.newContact(BOB)!;
    nuvra.lookupPublicKey(bob);
    await nuvra.publicKeyReceived({ uri: BOB, publicKey: null });
    nuvra.lookupPublicKey(bob);
    expect(lookups).toEqual([BOB]);
    vi.advanceTimersByTime(30_000);
    nuvra.lookupPublicKey(bob);
    expect(lookups).toEqual([BOB, BOB]);
  } finally {
    vi.useRealTimers();
  }
});

test('people of other servers get the key of each account once', async () => {
  const lookUp = async (...addresses: string[]): Promise<void> => {
    for (const address of addresses) nuvra.lookupPublicKey(nuvra.newContact(address)!);
    await vi.waitFor(() => expect(nuvra.lastLookupKey).toBe(addresses.at(-1)));
  };
  refusal = new Error('DNS lookup error');
  await lookUp(DORA);
  await expect.poll(() => nuvra.sentPublicKeyUris.size).toBe(0);
  refusal = null;
  await lookUp(DORA, '+31201234567', 'conference.test@conference.beta.test', BOB);
  await nuvra.savePublicKey(DORA, key('carol'), { unsolicited: true });
  expect(sent).toEqual([DORA, DORA]);

  const { account, keys } = nuvra.state;
  nuvra = nuvra.resetState();
  nuvra._beginSignIn('carol@alpha.test');
  nuvra.setState({ accountId: 'carol@alpha.test', account, keys });
  await lookUp(DORA);
  expect(sent).toEqual([DORA, DORA, DORA]);
});

test('nobody gets a key that another one has replaced on the server', async () => {
  const giveAway = async (): Promise<void> => {
    await nuvra.sendPublicKeyToUri(BOB);
    await nuvra._introduceKeyTo(DORA);
  };
  await changeState(nuvra, { keyDifferentOnServer: true });
  await giveAway();
  expect(sent).toEqual([]);
  await changeState(nuvra, { keyDifferentOnServer: false });
  await giveAway();
  expect(sent).toEqual([BOB, DORA]);
});

test('an account that is signed in while the keys of another one are stored does not publish its own', async () => {
  await nuvra.ExecuteQuery('insert into accounts (account) values (?)', [OWN]);
  const protect = vi.spyOn(offline.phone.secrets, 'protect').mockImplementationOnce(async (text) => {
    await takeOver(nuvra, BOB, { keys: keysOf('bob') });
    return text;
  });
  await nuvra.restorePrivateKey(keysOf('carol'));
  expect(protect).toHaveBeenCalledOnce();
  expect(await offline.values('select public_key from accounts')).toEqual([keysOf('carol').public]);
  expect(sent).toEqual([]);
});

test('a deleted key is looked up again, and stays deleted until then', async () => {
  await nuvra.savePublicKey(BOB, key('bob'));
  nuvra.lookupPublicKey(nuvra.lookupContact(BOB)!);
  await nuvra.deletePublicKey(' BOB ');
  expect(await offline.values('select public_key from contacts')).toEqual(['']);
  nuvra.lookupPublicKey(nuvra.lookupContact(BOB)!);
  expect(lookups).toEqual([BOB, BOB]);
});

test('an old key from the journal fills a gap, and replaces only what the server does not know', async () => {
  await nuvra.savePublicKeySync(BOB, key('bob'));
  await nuvra.savePublicKeySync(BOB, key('carol'));
  await nuvra.savePublicKeySync(DORA, key('bob'));
  await nuvra.savePublicKeySync(DORA, key('carol'));
  expect([keyOf(BOB), keyOf(DORA)]).toEqual([key('bob'), key('carol')]);
  expect(lookups).toEqual([BOB]);
});

test('the key of a friend known by number does not come from the same number at another domain', async () => {
  const FRIEND = '+31201234567';
  await nuvra.savePublicKey(`${FRIEND}@alpha.test`, key('bob'));
  await nuvra.savePublicKey(`${FRIEND}@beta.test`, key('carol'), { unsolicited: true });
  expect(keyOf(FRIEND)).toBe(key('bob'));
});
