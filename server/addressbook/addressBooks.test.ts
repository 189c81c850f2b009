// @vitest-environment node
import { expect, test } from 'vitest';
import type { ServerContact } from '../../src/nuvrartc/types';
import type { BookPage, WireGroup, WrittenPicture } from '../../src/nuvrartc/wire';
import type { RawClient } from '../testing/RawClient';
import { ALICE, town } from '../testing/town';

const place = town({ addressBook: true });
const signIn = (device?: string): Promise<RawClient> => place.signIn('alice', device);
const fetch = (client: RawClient, since: number | null): Promise<BookPage> =>
  client.ask('addressbook-fetch', { account: ALICE, since });
const contact = (id: string, more = {}): ServerContact => ({
  id,
  name: id,
  uris: [{ uri: `${id}@alpha.test` }],
  attributes: {},
  ...more,
});
const group = (id: string, ...contacts: string[]): WireGroup => ({ id, name: id, attributes: {}, contacts });

test('a device fetches what others have changed, and removed', async () => {
  const [phone, tablet] = [await signIn(), await signIn('tablet')];
  const { version } = await fetch(tablet, null);
  for (const id of ['bob', 'carol'])
    await phone.ask('addressbook-add-contact', { account: ALICE, id, contact: contact(id), since: version });
  const work = { account: ALICE, id: 'work', group: group('work', 'bob', 'carol', 'nobody'), since: version };
  await phone.ask('addressbook-add-group', work);
  const added = await fetch(tablet, version);
  expect(added).toMatchObject({
    contacts: [contact('bob'), contact('carol')],
    groups: [group('work', 'bob', 'carol')],
  });
  await phone.ask('addressbook-delete-contact', { account: ALICE, id: 'carol' });
  expect(await fetch(tablet, added.version)).toMatchObject({
    contacts: [],
    groups: [group('work', 'bob')],
    removed: [{ type: 'contact', id: 'carol', name: 'carol' }],
    more: false,
  });
  expect(await fetch(tablet, null)).toMatchObject({ contacts: [contact('bob')], removed: [] });
  for (const unknown of [0, Date.now() * 2000]) await expect(fetch(tablet, unknown)).rejects.toThrow('410');
});

test('nobody overwrites what another device has changed meanwhile', async () => {
  const [phone, tablet] = [await signIn(), await signIn('tablet')];
  await phone.ask('addressbook-add-group', { account: ALICE, id: 'work', group: group('work'), since: null });
  const { version: since } = await fetch(phone, null);
  const write = (client: RawClient, name: string, version = since): Promise<object> =>
    client.ask('addressbook-update-group', {
      account: ALICE,
      id: 'work',
      group: { ...group('work'), name },
      since: version,
    });
  await write(phone, 'Work');
  await write(phone, 'Office'); // the own change before is no news to it
  await expect(write(tablet, 'Job')).rejects.toThrow('409');
  await write(tablet, 'Job', (await fetch(tablet, since)).version);
  await expect(write(phone, 'Shop')).rejects.toThrow('409');
  await tablet.ask('addressbook-delete-group', { account: ALICE, id: 'work', since: null });
  await expect(write(phone, 'Shop')).rejects.toThrow('409');
  await expect(write(phone, 'Shop', (await fetch(phone, since)).version)).rejects.toThrow('404');
});

test('a picture goes only where its removal is asked for', async () => {
  const phone = await signIn();
  const write = (avatar: WrittenPicture): Promise<object> =>
    phone.ask('addressbook-update-contact', { account: ALICE, id: 'bob', since: null, avatar });
  await phone.ask('addressbook-add-contact', { account: ALICE, id: 'bob', contact: contact('bob'), since: null });
  await write({ data: 'AAAA' });
  for (const empty of [{}, { data: '' }, { remove: false }])
    expect(await write(empty)).toMatchObject({ avatar: { code: 400 } });
  expect((await fetch(phone, null)).contacts[0]).toHaveProperty('avatar.size', 3);
  expect(await write({ remove: true })).toMatchObject({ avatar: { code: 204 } });
  expect((await fetch(phone, null)).contacts[0]).not.toHaveProperty('avatar');
});

test('a large book comes in pages', async () => {
  const contacts = Array.from({ length: 3000 }, (_, place) =>
    contact(`p${place}`, { attributes: { organization: 'x'.repeat(1000) } }),
  );
  await place.server.controls.seedAccount({ address: ALICE, password: 'secret', book: { contacts } });
  const phone = await signIn();
  const found: string[] = [];
  let page = await fetch(phone, null);
  while (page.more) {
    found.push(...page.contacts.map(({ id }) => id));
    page = await fetch(phone, page.version);
  }
  expect(new Set([...found, ...page.contacts.map(({ id }) => id)]).size).toBe(3000);
  expect(found.length).toBeGreaterThan(0);
});
