import { expect, test, vi } from 'vitest';
import type { Nuvra } from '../src/core/Nuvra';
import { FILE } from '../src/foundation/contentTypes';
import { rowsOf } from '../src/foundation/database';
import { addressOf, befriend, type Handset, type Name, openTown, PASSWORD, say, type Town } from './kit';

async function switchTo(phone: Handset, name: Name): Promise<void> {
  await phone.nuvra.switchAccount(addressOf(name), PASSWORD);
  await expect.poll(() => phone.nuvra.state.accountId).toBe(addressOf(name));
  await phone.registered();
}

async function sendFile(nuvra: Nuvra, uri: string, to: string): Promise<void> {
  const message = await nuvra.file2ChatMessage({ uri }, to);
  await nuvra.sendMessage(to, message!, FILE);
}

/** Until then, nothing that is to leave is copied. */
function holdCopies({ platform: { files } }: Handset): () => void {
  const { copy } = files;
  let goOn = (): void => undefined;
  const isOver = new Promise<void>((over) => (goOn = over));
  vi.spyOn(files, 'copy').mockImplementation((...given) => isOver.then(() => copy(...given)));
  return goOn;
}

/** What a phone has of messages between others, whoever is signed in: whose row, from whom, to whom. */
async function exchanged({ nuvra }: Handset, type: string): Promise<string[]> {
  const rows = rowsOf(
    await nuvra.ExecuteQuery(
      `select account, from_uri, to_uri from messages where content_type = ? and from_uri <> to_uri order by to_uri`,
      [type],
    ),
  );
  return rows.map((row) => Object.values(row).join(' '));
}

interface Sending {
  type: string;
  begin(nuvra: Nuvra, friends: string[], file: string): Promise<unknown>;
}

const all = (friends: string[], send: (friend: string) => Promise<unknown>): Promise<unknown> =>
  Promise.all(friends.map(send));
const sendings: Record<string, Sending> = {
  'a text': {
    type: 'text/plain',
    begin: (nuvra, friends) => all(friends, (friend) => say({ nuvra }, friend, 'See you there')),
  },
  'a photo': {
    type: FILE,
    begin: (nuvra, friends, file) => all(friends, (friend) => sendFile(nuvra, `${file}.jpg`, friend)),
  },
  'a voice message': {
    type: FILE,
    begin: (nuvra, friends, file) => all(friends, (friend) => sendFile(nuvra, `${file}.mp4`, friend)),
  },
  'what another app has shared': {
    type: FILE,
    begin(nuvra, selectedContacts, file) {
      nuvra.setState({ sharedContent: [{ path: `${file}.jpg` }], selectedContacts, shareToContacts: true });
      return nuvra.shareContent();
    },
  },
};

async function threeFriends(town: Town): Promise<[Handset, Handset, Handset]> {
  const [phone, bob, mallory] = [await town.signIn('alice'), await town.signIn('bob'), await town.signIn('mallory')];
  for (const name of ['bob', 'mallory'] as const) await befriend(phone, name);
  return [phone, bob, mallory];
}

test.each(
  Object.keys(sendings).flatMap((what) => [
    [what, 'is back later'],
    [what, 'is back already'],
  ]),
)(
  '%s that its author has begun leaves once, from them, though somebody else signs in: the author %s',
  async (what, when) => {
    const { begin, type } = sendings[what]!;
    const town = await openTown();
    const [phone, ...friends] = await threeFriends(town);
    const { files } = phone.platform;
    const file = `${files.caches}/sound-1`;
    for (const end of ['jpg', 'mp4']) await files.writeBytes(`${file}.${end}`, new Uint8Array(30_000));
    const goOn = holdCopies(phone);
    const addresses = friends.map(({ address }) => address);
    const sending = begin(phone.nuvra, addresses, file);
    await switchTo(phone, 'carol');
    expect(phone.nuvra.state).toMatchObject({ sharedContent: [], shareToContacts: false });
    if (when === 'is back later') {
      goOn();
      await sending;
      const waiting = friends.map(({ address }) => `${phone.address} ${phone.address} ${address}`);
      expect(await exchanged(phone, type)).toEqual(waiting);
    }
    await switchTo(phone, 'alice');
    goOn();
    for (const friend of friends)
      await expect
        .poll(() => exchanged(friend, type))
        .toEqual([`${friend.address} ${phone.address} ${friend.address}`]);
  },
);

test("a text shared with somebody who has no key yet is its author's, whoever signs in meanwhile", async () => {
  const town = await openTown({ withoutKeys: ['mallory'] });
  const phone = await town.signIn('alice');
  const { nuvra } = phone;
  const mallory = nuvra.newContact(addressOf('mallory'), 'm')!;
  await nuvra.saveNuvraContact(mallory.uri, mallory, 'addContact');
  nuvra.setState({ sharedContent: [{ text: 'our secret' }], selectedContacts: [mallory.uri], shareToContacts: true });
  const sharing = nuvra.shareContent();
  await switchTo(phone, 'carol');
  await sharing;
  const { rows } = await phone.nuvra.ExecuteQuery(`select account from messages where content = 'our secret'`);
  expect(rows.item(0)).toEqual({ account: phone.address });
});

test('what somebody changes right before they leave is kept for them, on the server too, and for nobody else', async () => {
  const town = await openTown({ addressBook: true });
  const phone = await town.signIn('alice');
  const { uri } = await befriend(phone, 'bob');
  const names = (): (string | undefined)[] => phone.nuvra._serverBook()!.contacts.map(({ name }) => name);
  await expect.poll(names).toContain('bob');
  const look = (): unknown => phone.nuvra.state.accountSetting['device']?.['bubbleColor'];
  const { nuvra } = phone;
  const lines = Array.from({ length: 5000 }, (_, index) => ({
    msg_id: `old ${index}`,
    from_uri: uri,
    to_uri: phone.address,
    content: 'Do you remember?',
    content_type: 'text/plain',
    direction: 'incoming',
    unix_timestamp: 1 + index,
  }));
  const backup = `${phone.platform.files.documents}/messages.json`;
  await phone.platform.files.writeText(backup, JSON.stringify({ account: phone.address, messages: lines }));

  const restoring = nuvra.restoreMessagesFromBackup(backup);
  void nuvra.saveContactByUser({ uri, displayName: 'Bobby' }, nuvra.lookupContact(uri));
  void nuvra.setAccountSetting('device.bubbleColor', 'teal');
  await switchTo(phone, 'carol');
  await restoring;
  expect(phone.nuvra.lookupContact(uri)).toBeNull();
  expect(look()).toBe('blue');
  expect(
    (await phone.nuvra.ExecuteQuery('select 1 from messages where account = ?', [addressOf('carol')])).rows.length,
  ).toBe(0);

  await switchTo(phone, 'alice');
  await expect.poll(() => phone.nuvra.lookupContact(uri)?.name).toBe('Bobby');
  expect(look()).toBe('teal');
  expect(await phone.nuvra.restoreMessagesFromBackup(backup)).toMatchObject({ ok: true, missing: 0 });
  const restored = `select count(*) as count from messages where account = ? and msg_id like 'old %'`;
  expect((await phone.nuvra.ExecuteQuery(restored, [phone.address])).rows.item(0)).toEqual({ count: 5000 });
  await expect.poll(names, { timeout: 40_000 }).toContain('Bobby');
});

test('a link that comes while an account is being deleted waits for whoever signs in next', async () => {
  const phone = await (await openTown()).signIn('alice');
  const { deleteContactsSQL } = phone.nuvra;
  let goOn = (): void => undefined;
  const isHeld = new Promise<void>((reached) => {
    vi.spyOn(phone.nuvra, 'deleteContactsSQL').mockImplementation(async (account) => {
      await new Promise<void>((over) => {
        goOn = over;
        reached();
      });
      return deleteContactsSQL(account);
    });
  });
  const deleted = phone.nuvra.deleteAccount();
  await isHeld;
  phone.phone.openLink('tel:112');
  phone.phone.home();
  goOn();
  await deleted;
  await phone.shows('Sign in to continue');
  await expect.poll(() => phone.nuvra.state.appState).toBe('background');
  phone.phone.openApp();
  await phone.nuvra.handleSignIn(addressOf('bob'), PASSWORD);
  await phone.registered();
  await expect.poll(() => phone.nuvra.state.targetUri).toBe('112');
});
