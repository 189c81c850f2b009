import { timestampedLog } from '../foundation/log';
import {
  capitalizeGroup,
  type GroupKind,
  groupKey,
  groupKind,
  isLanAddress,
  RESERVED_ID_FOR_KIND,
} from '../foundation/uriRules';
import type { ServerContact } from '../nuvrartc/types';
import { canonicalServerContact, entriesOf } from './contactIdentity';
import { createGroup } from './createGroup';
import { writeGroup } from './groupReplication';
import type { Pass } from './Pass';

const MOST_ID_RUNS = 3;

/** Brings the server's contacts into the shape in which this app writes them, once in a run of the app. */
export async function repairAddresses(pass: Pass): Promise<void> {
  if (!pass.isFirst('addresses repaired')) return;
  const { book, root, rules } = pass;
  const withNumber: ServerContact[] = [];
  for (const contact of book.contacts) {
    await pass.next();
    const entries = entriesOf(contact);
    if (entries.length === 0) continue;
    if (entries.every(({ uri }) => isLanAddress(uri))) {
      await deleteLanContact(pass, contact);
      continue;
    }
    if (entries.some(({ uri }) => rules.isPhoneNumber(uri))) withNumber.push(contact);
    const canonical = canonicalServerContact(rules, contact);
    const lines = differences(pass, contact, canonical);
    if (lines.length === 0) continue;
    for (const line of lines) timestampedLog(line);
    const label = `updateContact ${contact.id} (canonical address)`;
    const change = { kind: 'contact', id: contact.id };
    await root._abExecWhy('repair', label, (done) => book.updateContact(canonical, done), change);
  }
  await fileIntoKindGroup(pass, 'tel', withNumber, 'phone contacts');
}

/** No other network can use such an address. The card stays on the phones that have it. */
async function deleteLanContact({ book, cards, root }: Pass, { id, name, uris }: ServerContact): Promise<void> {
  const addresses = uris.map(({ uri }) => uri).join(', ');
  timestampedLog(
    `[ab] [heal] lan-address: delete contact ${id} "${name}", its addresses are on one network only: ${addresses}`,
  );
  const label = `deleteContact ${id} (lan-address)`;
  const change = { kind: 'contact', id };
  if (!(await root._abExecWhy('lan-address', label, (done) => book.deleteContact(id, done), change))) return;
  for (const card of cards.filter(({ remote_id }) => remote_id === id))
    await root.changeContact(card.id, () => ({ remote_id: '' }), 'addressbook-replicate-id');
}

/** For the log; empty when there is nothing to repair. */
function differences({ rules }: Pass, contact: ServerContact, canonical: ServerContact): string[] {
  const lines: string[] = [];
  const report = (before: string, after: string, why: string): void => {
    lines.push(`[ab] [uri] normalize contact ${contact.id} "${before}" -> "${after}" (${why})`);
  };
  for (const { type, uri } of entriesOf(contact)) {
    const isNumber = rules.isPhoneNumber(uri);
    const form = rules.normServerUri(uri);
    const expected = isNumber ? 'tel' : type?.toLowerCase();
    if (isLanAddress(uri)) report(uri, '(removed)', 'lan-address');
    else if (form !== uri) report(uri, form, isNumber ? 'type=tel' : 'lowercase');
    if (type && type !== expected) report(type, expected ?? '', 'lowercase');
  }
  for (const name of ['presence', 'dialog'] as const) {
    const policy = contact[name];
    if (policy?.subscribe && !canonical[name]?.subscribe)
      report(`${String(policy.policy)} subscribe`, 'off', 'room-subscription');
  }
  if (canonical.name !== contact.name)
    lines.push(
      `[ab] [pstn] normalize name ${contact.id} "${contact.name}" -> "${canonical.name}" (the name was an echo of the address, not a name)`,
    );
  return lines;
}

async function fileIntoKindGroup(
  pass: Pass,
  kind: GroupKind,
  contacts: readonly ServerContact[],
  purpose: string,
): Promise<void> {
  const { groups } = pass.book;
  const name = capitalizeGroup(kind);
  const group =
    groups.find((one) => groupKind(one) === kind) ?? groups.find((one) => one.name.trim().toLowerCase() === kind);
  const present = new Set(group?.contacts.map(({ id }) => id));
  const added = contacts.filter(({ id }) => !present.has(id) && pass.book.getContact(id));
  if (added.length === 0) return;
  const names = added.map((contact) => contact.name || contact.id).join(', ');
  timestampedLog(`[ab] [file] ${added.length} contact(s) -> "${name}" (kind=${kind}): ${names}`);
  if (!group) return void (await createGroup(pass.root, name, added, purpose));
  await writeGroup(pass.root, group, { joining: added, note: purpose, reason: 'file-into-kind-group' });
}

/** Rooms have a group of their own, and are nobody to write to. */
export async function fileRooms(pass: Pass): Promise<void> {
  if (!pass.isFirst('rooms filed')) return;
  const { book, index, rules } = pass;
  const isAny = (contact: ServerContact): boolean => index.addressesOf(contact).some(rules.isConferenceUri);
  const isRoom = (contact: ServerContact): boolean =>
    index.addressesOf(contact).some((uri) => rules.isConferenceUri(uri) && !rules.isConferenceAnomaly(uri));
  await fileIntoKindGroup(pass, 'conference', book.contacts.filter(isRoom), 'conference rooms');

  const messages = book.groups.find((group) => groupKey(group) === 'messages');
  const rooms = messages?.contacts.filter(isAny) ?? [];
  if (!messages || rooms.length === 0) return;
  timestampedLog('[ab] [heal] rooms out of Messages:', rooms.map(({ id, name }) => name || id).join(', '));
  await writeGroup(pass.root, messages, {
    leaving: rooms,
    note: `-${rooms.length} rooms`,
    reason: 'rooms-out-of-messages',
  });
}

/** A group of a kind is found by its id on every device. The old copy goes when the same groups are folded. */
export async function moveToReservedIds(pass: Pass): Promise<void> {
  const { account, book, isFetched, root } = pass;
  const runs = root._abReservedIdTries.get(account) ?? 0;
  if (!isFetched || runs >= MOST_ID_RUNS) return;
  root._abReservedIdTries.set(account, runs + 1);
  for (const group of book.groups) {
    await pass.next();
    const kind = groupKind(group);
    const id = Object.hasOwn(RESERVED_ID_FOR_KIND, kind) ? RESERVED_ID_FOR_KIND[kind as GroupKind] : null;
    if (!group.id || !id || id === group.id) continue;
    const name = capitalizeGroup(group.name);
    if (book.getGroup(id)) {
      timestampedLog(`[ab] [ids] "${name}" kind=${kind} ${id} already exists, leaving the fold to merge them`);
      continue;
    }
    timestampedLog(
      `[ab] [ids] "${name}" kind=${kind} ${group.id} -> ${id} (${group.contacts.length} member(s) carried; the fold retires the old copy)`,
    );
    const copy = { id, name, attributes: { ...group.attributes, kind }, contacts: group.contacts };
    await root._abExecWhy('reserved-id', `addGroup ${name} (reserved id ${id})`, (done) => book.addGroup(copy, done));
  }
}
