import { expect, test, vi } from 'vitest';
import { pgpEngine } from '../phone/run/pgpEngine';
import type { AppState } from '../src/core/state';
import { FILE, LOCATION } from '../src/foundation/contentTypes';
import { rowsOf } from '../src/foundation/database';
import type { FileTransferMetadata } from '../src/foundation/fileTransferMetadata';
import { noteMessage } from '../src/screens/chat/outgoingMessages';
import { changeState } from './changeState';
import { addressOf, befriend, type Handset, type Name, openTown, PASSWORD, say, type Town } from './kit';
import { keysOf } from './kit/people';
import { atHome, openChat, share } from './places';

const ALICE = addressOf('alice');

type Expected = { [Field in keyof AppState]?: unknown };
const becomes = (phone: Handset, state: Expected): Promise<void> =>
  expect.poll(() => phone.nuvra.state).toMatchObject(state);

/** Other people's pairs serve as new ones: making one takes seconds. */
const has = (phone: Handset, owner: Name): Promise<void> =>
  expect.poll(() => phone.nuvra.state.keys?.private.trim()).toBe(keysOf(owner).private.trim());

/** How often phones have left a private key with the server. */
const escrowed = async ({ server }: Town): Promise<number> =>
  (await server.controls.relayLog()).filter(({ frame }) => JSON.stringify(frame).includes('account-store-private-key'))
    .length;

async function escrowUnder(password: string): Promise<string> {
  const { public: public_key, private: privateKey } = keysOf('alice');
  const private_key = await pgpEngine.encryptWithPassword(privateKey, password);
  return btoa(JSON.stringify({ private_key, public_key }));
}

const textsOf = async ({ nuvra }: Handset, where: string): Promise<unknown[]> =>
  rowsOf(await nuvra.ExecuteQuery(`select content from messages where ${where} order by timestamp`)).map(
    ({ content }) => content,
  );

/** Chosen without a network: nobody else knows of the key yet. */
async function phoneWithChosenKey(town: Town): Promise<Handset> {
  const phone = await town.signIn('alice');
  await becomes(phone, { keyEscrowChecked: true });
  phone.loseNetwork();
  await expect.poll(() => phone.nuvra.canSend()).toBe(false);
  await phone.nuvra.restorePrivateKey(keysOf('mallory'));
  return phone;
}

test('a key that is new on one phone is offered to the others, and the old one is never thrown away', async () => {
  const town = await openTown();
  const [phone, tablet] = [await town.signIn('alice'), await town.signIn('alice', { phone: 'tablet' })];
  await tablet.nuvra.restorePrivateKey(keysOf('mallory'));
  await becomes(phone, { keyDifferentOnServer: true, showImportPrivateKeyModal: true, privateKey: expect.any(String) });
  await has(phone, 'alice');

  await phone.nuvra.decryptPrivateKey(''); // the account password opens it
  await has(phone, 'mallory');
  await becomes(phone, { keyDifferentOnServer: false, privateKeyImportSuccess: true });
  const { keyValue, secrets } = phone.platform;
  const [archived] = (await keyValue.keys()).filter((key) => key.startsWith(`keyArchive:${ALICE}:`));
  expect(JSON.parse(await secrets.reveal((await keyValue.get(archived!))!))).toMatchObject({
    private: keysOf('alice').private,
  });
  await becomes(tablet, { keyDifferentOnServer: false, showImportPrivateKeyModal: false });
});

test('who keeps the key of this phone makes the others ask', async () => {
  const town = await openTown();
  const [phone, tablet] = [await town.signIn('alice'), await town.signIn('alice', { phone: 'tablet' })];
  await tablet.nuvra.restorePrivateKey(keysOf('mallory'));
  await becomes(phone, { showImportPrivateKeyModal: true });
  await phone.nuvra.useExistingKeys();
  await becomes(phone, { keyDifferentOnServer: false, showImportPrivateKeyModal: false });
  await becomes(tablet, { keyDifferentOnServer: true, showImportPrivateKeyModal: true });
});

test('a key that changed while the phone was away is offered when it is back, and once an hour at most', async () => {
  const town = await openTown();
  const [phone, tablet] = [await town.signIn('alice'), await town.signIn('alice', { phone: 'tablet' })];
  phone.loseNetwork();
  await tablet.nuvra.restorePrivateKey(keysOf('mallory'));
  await expect.poll(() => escrowed(town)).toBe(1);
  phone.regainNetwork();
  await becomes(phone, { showImportPrivateKeyModal: true, privateKey: expect.any(String) });
  phone.nuvra.hideImportPrivateKeyModal();
  await changeState(phone.nuvra);
  await phone.nuvra.generateKeysIfNecessary(); // as after each reconnection
  await changeState(phone.nuvra);
  expect(phone.nuvra.state).toMatchObject({ keyDifferentOnServer: true, showImportPrivateKeyModal: false });
});

test('a key chosen without a network is published once there is one', async () => {
  const town = await openTown();
  const phone = await phoneWithChosenKey(town);
  const ask = vi.spyOn(phone.nuvra, '_surfaceOrHoldKeyModal');
  phone.regainNetwork();
  await becomes(phone, { keyStatus: { serverPublicKey: keysOf('mallory').public }, keyDifferentOnServer: false });
  await expect.poll(() => escrowed(town)).toBe(1);
  expect(ask).not.toHaveBeenCalled();
});

test('who gives up a lost key gets a new one, and is not asked about the old one meanwhile', async () => {
  const town = await openTown();
  await town.server.controls.deleteEscrowedKey(ALICE);
  const phone = await town.signIn('alice', { isNew: true });
  await becomes(phone, { showImportPrivateKeyModal: true });
  phone.nuvra.hideImportPrivateKeyModal();
  vi.spyOn(phone.platform.pgp, 'generate').mockResolvedValue(keysOf('mallory'));
  const ask = vi.spyOn(phone.nuvra, '_surfaceOrHoldKeyModal');
  await phone.nuvra.generateKeys(true);
  await becomes(phone, { keyStatus: { serverPublicKey: keysOf('mallory').public }, generatingKey: false });
  await phone.shows('New private key generated');
  expect(ask).not.toHaveBeenCalled();
});

test('of two new phones that make a pair at the same time, the slower one gives way', async () => {
  const town = await openTown({ withoutKeys: ['alice'] });
  const [phone, tablet] = [await town.newPhone('alice'), await town.newPhone('alice', { phone: 'tablet' })];
  const slower = vi.spyOn(tablet.platform.pgp, 'generate').mockImplementation(async () => {
    await becomes(phone, { keyStatus: { existsOnServer: true } });
    return keysOf('bob');
  });
  vi.spyOn(phone.platform.pgp, 'generate').mockImplementation(async () => {
    await expect.poll(() => slower.mock.calls).toHaveLength(1);
    return keysOf('carol');
  });
  await Promise.all([phone, tablet].map(({ nuvra }) => nuvra.handleSignIn(ALICE, PASSWORD)));
  for (const each of [phone, tablet]) await has(each, 'carol');
});

test('a copy on the server that an old password closes is renewed, or opened by who remembers it', async () => {
  const town = await openTown();
  const outdated = { address: ALICE, password: PASSWORD, escrowedKey: await escrowUnder('Before1x') };
  await town.server.controls.seedAccount(outdated);
  const tablet = await town.signIn('alice', { phone: 'tablet', isNew: true });
  await becomes(tablet, { showImportPrivateKeyModal: true, privateKey: expect.any(String), keys: { private: '' } });
  await town.signIn('alice'); // this phone has the key
  await has(tablet, 'alice');
  await becomes(tablet, { showImportPrivateKeyModal: false });
  expect(await escrowed(town)).toBe(1);

  // Another phone has just written it: perhaps this one's password is the old one.
  await town.server.controls.seedAccount(outdated);
  await town.server.controls.injectMessage({
    sender: ALICE,
    receiver: ALICE,
    contentType: 'application/nuvra-storage-changed',
    content: JSON.stringify({ namespace: 'keys', id: 'pgp-private', op: 'put', device_id: 'another' }),
  });
  const store = tablet.nuvra._keyStoreGet();
  const { private_key } = JSON.parse(atob(outdated.escrowedKey)) as Record<string, string>;
  await expect.poll(() => store.escrow.keys?.sealed).toBe(private_key);
  await tablet.nuvra._keyEscrowEnsure(ALICE);
  expect(await escrowed(town)).toBe(1);
});

test('a phone that was away when the key came to the server gets it on its return', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  await becomes(phone, { keyEscrowChecked: true });
  await town.server.controls.deleteEscrowedKey(ALICE);
  const tablet = await town.signIn('alice', { phone: 'tablet', isNew: true });
  await becomes(tablet, { showImportPrivateKeyModal: true, privateKey: null });
  tablet.loseNetwork();
  await expect.poll(() => tablet.nuvra.canSend()).toBe(false);
  await phone.reopen();
  await expect.poll(() => escrowed(town)).toBe(1);
  tablet.regainNetwork();
  await has(tablet, 'alice');
  await becomes(tablet, { showImportPrivateKeyModal: false });
});

test('who has not answered yet is offered the newest key', async () => {
  const town = await openTown();
  const [phone, tablet] = [await town.signIn('alice'), await town.signIn('alice', { phone: 'tablet' })];
  for (const owner of ['mallory', 'bob'] as const) {
    await tablet.nuvra.restorePrivateKey(keysOf(owner));
    const offer = expect.stringContaining(keysOf(owner).public.trim());
    await becomes(phone, { showImportPrivateKeyModal: true, privateKey: offer });
  }
});

test('who still looks at the last import is asked about the next key', async () => {
  const town = await openTown();
  const [phone, tablet] = [await town.signIn('alice'), await town.signIn('alice', { phone: 'tablet' })];
  await tablet.nuvra.restorePrivateKey(keysOf('mallory'));
  await becomes(phone, { privateKey: expect.any(String) });
  await phone.nuvra.decryptPrivateKey('');
  await becomes(phone, { privateKeyImportSuccess: true });
  await tablet.nuvra.restorePrivateKey(keysOf('bob'));
  const offer = expect.stringContaining(keysOf('bob').public.trim());
  await becomes(phone, { privateKey: offer, privateKeyImportStatus: '', privateKeyImportSuccess: false });
});

test('a phone is no longer asked when the others have come back to its key', async () => {
  const town = await openTown();
  const [phone, tablet] = [await town.signIn('alice'), await town.signIn('alice', { phone: 'tablet' })];
  await tablet.nuvra.restorePrivateKey(keysOf('mallory'));
  await becomes(phone, { keyDifferentOnServer: true, showImportPrivateKeyModal: true });
  await tablet.nuvra.restorePrivateKey(keysOf('alice'));
  await becomes(phone, { keyDifferentOnServer: false, showImportPrivateKeyModal: false });
});

test('a key is offered to its own account only, and again when that is back', async () => {
  const town = await openTown();
  const [phone, tablet] = [await town.signIn('alice'), await town.signIn('alice', { phone: 'tablet' })];
  await tablet.nuvra.restorePrivateKey(keysOf('mallory'));
  await becomes(phone, { showImportPrivateKeyModal: true, privateKey: expect.any(String) });
  await phone.nuvra.switchAccount(addressOf('bob'), PASSWORD);
  await becomes(phone, { accountId: addressOf('bob') });
  expect(phone.nuvra.state).toMatchObject({ showImportPrivateKeyModal: false, privateKey: null });
  await phone.nuvra.switchAccount(ALICE, PASSWORD);
  await becomes(phone, { accountId: ALICE, showImportPrivateKeyModal: true, privateKey: expect.any(String) });
});

test('a key chosen without a network is not forgotten while another account has its turn', async () => {
  const town = await openTown();
  const phone = await phoneWithChosenKey(town);
  for (const name of ['bob', 'alice'] as const) {
    await phone.nuvra.switchAccount(addressOf(name), PASSWORD);
    await expect.poll(() => phone.nuvra.state.accountId).toBe(addressOf(name));
    phone.regainNetwork();
    await phone.registered();
    await becomes(phone, { keyEscrowChecked: true });
  }
  await becomes(phone, { keyStatus: { serverPublicKey: keysOf('mallory').public }, keyDifferentOnServer: false });
  await expect.poll(() => escrowed(town)).toBe(1);
});

test('a key chosen without a network goes with its account, and does not keep the published one away', async () => {
  const town = await openTown();
  const phone = await phoneWithChosenKey(town);
  await phone.nuvra.deleteAccount();
  phone.regainNetwork();
  await phone.nuvra.handleSignIn(ALICE, PASSWORD);
  await has(phone, 'alice');
});

test('a new key is ready for the next phone before anybody hears of it', async () => {
  const town = await openTown({ withoutKeys: ['alice'] });
  const phone = await town.newPhone('alice');
  const { pgp } = phone.platform;
  vi.spyOn(pgp, 'generate').mockResolvedValue(keysOf('carol'));
  const { encryptWithPassword } = pgp;
  const publishedBefore: boolean[] = [];
  vi.spyOn(pgp, 'encryptWithPassword').mockImplementation(async (...given) => {
    const sealed = await encryptWithPassword(...given);
    publishedBefore.push(JSON.stringify(await town.server.controls.relayLog()).includes('text/pgp-public-key'));
    return sealed;
  });
  await phone.nuvra.handleSignIn(ALICE, PASSWORD);
  await expect.poll(() => escrowed(town)).toBe(1);
  expect(publishedBefore).toEqual([false]);
});

test('what was sealed for an older key can still be read, live, from the journal and in files', async () => {
  const town = await openTown();
  const [alice, bob] = [await town.signIn('alice'), await town.signIn('bob')];
  await befriend(bob, 'alice');
  alice.loseNetwork();
  await expect.poll(() => alice.nuvra.canSend()).toBe(false);
  await say(bob, ALICE, 'missed', 'missed');
  await expect.poll(() => textsOf(bob, 'pending = 0')).toContain('missed');
  await alice.nuvra.restorePrivateKey(keysOf('mallory'));
  alice.regainNetwork();
  const texts = (): Promise<unknown[]> => textsOf(alice, `from_uri = 'bob@alpha.test'`);
  await expect.poll(texts).toEqual(['missed']);
  bob.nuvra.lookupContact(ALICE)!.publicKey = keysOf('alice').public; // it has not heard of the new one
  await say(bob, ALICE, 'live', 'live');
  await expect.poll(texts).toEqual(['missed', 'live']);
  await expect.poll(() => bob.nuvra.lookupContact(ALICE)?.publicKey?.trim()).toBe(keysOf('mallory').public.trim());
});

test('the key of a lost tablet is kept when this phone puts its own in its place, and opens what was for it', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  await becomes(phone, { keyEscrowChecked: true });
  phone.loseNetwork();
  const tablet = await town.signIn('alice', { phone: 'tablet' });
  await tablet.nuvra.restorePrivateKey(keysOf('mallory'));
  await expect.poll(() => escrowed(town)).toBe(1);
  tablet.close();

  const bob = await atHome(town, 'bob');
  (await befriend(bob, 'alice')).publicKey = keysOf('mallory').public;
  await openChat(bob, phone);
  await say(bob, ALICE, 'Tea?', 'question');
  const reply = noteMessage({ messageId: 'answer', action: 'reply', value: 'question' }, ALICE, new Date());
  await bob.nuvra.sendMessage(ALICE, reply, reply.contentType);
  await say(bob, ALICE, 'Or coffee', 'answer');
  const uri = `${bob.platform.files.caches}/plan.pdf`;
  await bob.platform.files.writeBytes(uri, new Uint8Array(10));
  const plan = (await bob.nuvra.file2ChatMessage({ uri, fileName: 'plan.pdf' }, ALICE))!;
  await bob.nuvra.sendMessage(ALICE, plan, FILE);
  await share(bob);
  phone.regainNetwork();
  await becomes(phone, { showImportPrivateKeyModal: true });
  await openChat(phone, bob);
  const shown = (): unknown[] =>
    phone.nuvra.state.contactMessages.flatMap(({ contentType, system, text }) =>
      system ? [] : contentType === LOCATION ? contentType : text,
    );
  await expect.poll(shown).toContain(' - decryption failed');
  await phone.nuvra.downloadFile(phone.nuvra.contactMessageIndex[plan._id]!.metadata as FileTransferMetadata, true);
  await expect.poll(shown).toContain('Decrypt plan.pdf - Incorrect encryption key');

  await phone.nuvra.useExistingKeys();
  await expect.poll(shown).toEqual(['plan.pdf', LOCATION, 'Or coffee', 'Tea?']);
  await expect.poll(() => phone.nuvra.state.messagesMetadata['answer']).toMatchObject([{ value: 'question' }]);
  await expect.poll(() => escrowed(town)).toBe(2);
  expect(await phone.nuvra._formerKeysOf(ALICE)).toEqual([keysOf('mallory').private.trim()]);
});

test('before the last copy of a key goes that nobody here can open, the user hears of it', async () => {
  const town = await openTown();
  const phone = await town.signIn('alice');
  await becomes(phone, { keyEscrowChecked: true });
  const { public: public_key, private: privateKey } = keysOf('mallory');
  const private_key = await pgpEngine.encryptWithPassword(privateKey, 'Before1x');
  const escrowedKey = btoa(JSON.stringify({ private_key, public_key }));
  await town.server.controls.seedAccount({ address: ALICE, password: PASSWORD, publicKey: public_key, escrowedKey });
  await phone.reopen();
  await becomes(phone, { showImportPrivateKeyModal: true });
  await phone.nuvra.useExistingKeys();
  await expect.poll(() => document.body.textContent).toContain('Replace the other key?');
  expect(await escrowed(town)).toBe(0);
});

test('a copy on the server with a second public key is none', async () => {
  const town = await openTown();
  const { private_key } = JSON.parse(atob(keysOf('alice').escrow)) as Record<string, string>;
  const public_key = keysOf('alice').public + keysOf('mallory').public;
  const escrowedKey = btoa(JSON.stringify({ private_key, public_key }));
  await town.server.controls.seedAccount({ address: ALICE, password: PASSWORD, escrowedKey });
  const phone = await town.signIn('alice', { isNew: true });
  await becomes(phone, { showImportPrivateKeyModal: true });
  expect(phone.nuvra.state.keys?.public).not.toContain(keysOf('mallory').public.trim());
});
