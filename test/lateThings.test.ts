import { expect, test, vi } from 'vitest';
import { FILE } from '../src/foundation/contentTypes';
import { rowsOf } from '../src/foundation/database';
import type { Phone } from '../src/platform/phone';
import { addressOf, befriend, type Handset, type Name, openTown, PASSWORD } from './kit';

async function switchTo(phone: Handset, name: Name): Promise<void> {
  await phone.nuvra.switchAccount(addressOf(name), PASSWORD);
  await expect.poll(() => phone.nuvra.state.accountId).toBe(addressOf(name));
  await phone.registered();
}

/** Who has what on this phone, or got it. */
async function videosOn({ nuvra }: Handset): Promise<string[]> {
  const rows = await nuvra.ExecuteQuery(
    `select account, from_uri, to_uri from messages where content_type = '${FILE}' order by account`,
  );
  return rowsOf(rows).map((row) => Object.values(row).join(' '));
}

function copySlowly({ files }: Phone): void {
  const { copy } = files;
  vi.spyOn(files, 'copy').mockImplementation(async (...given) => {
    await new Promise((late) => setTimeout(late, 1000));
    return copy(...given);
  });
}

test('what is still being copied when another account signs in leaves from its author, once that is back', async () => {
  const town = await openTown();
  const [phone, bob, mallory] = [await town.signIn('alice'), await town.signIn('bob'), await town.signIn('mallory')];
  for (const name of ['bob', 'mallory'] as const) await befriend(phone, name);
  const path = `${phone.platform.files.caches}/trip.mp4`;
  await phone.platform.files.writeBytes(path, new Uint8Array(30_000));
  copySlowly(phone.platform);

  const { nuvra } = phone;
  const content = { sharedContent: [{ path, fileName: 'trip.mp4', mimeType: 'video/mp4' }], shareToContacts: true };
  nuvra.setState({ ...content, selectedContacts: [bob.address, mallory.address] });
  const sharing = nuvra.shareContent();
  await switchTo(phone, 'carol');
  await sharing;
  const sent = [bob, mallory].map(({ address }) => `${phone.address} ${phone.address} ${address}`);
  expect(await videosOn(phone)).toEqual(sent);

  await switchTo(phone, 'alice');
  for (const friend of [bob, mallory])
    await expect.poll(() => videosOn(friend)).toEqual([`${friend.address} ${phone.address} ${friend.address}`]);
});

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
