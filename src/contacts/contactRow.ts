import { timestampedLog } from '../foundation/log';
import type { Row, Value } from '../platform/database';
import type { Contact, LocalProperties } from './contact';
import { storedTags } from './contactTags';

/** What a save writes. Missing texts are stored empty, so that a reader meets one case. */
const columns: Record<string, (contact: Contact, account: string) => Value> = {
  account: (_, account) => account,
  contact_id: ({ id }) => id,
  remote_id: ({ remote_id }) => remote_id || '',
  uri: ({ uri }) => uri,
  uris: ({ uris }) => joined(uris),
  email: ({ email }) => email || '',
  photo: ({ photo }) => photo || '',
  timestamp: ({ timestamp }) => seconds(timestamp),
  name: ({ name }) => name || '',
  organization: ({ organization }) => organization || '',
  unread_messages: ({ unread }) => joined(unread),
  tags: ({ tags }) => joined(storedTags(tags)),
  participants: ({ participants }) => joined(participants),
  public_key: ({ publicKey }) => publicKey || '',
  direction: ({ direction }) => direction || '',
  last_call_media: ({ lastCallMedia }) => joined(lastCallMedia),
  conference: ({ conference }) => (conference ? 1 : 0),
  last_call_id: ({ lastCallId }) => lastCallId || '',
  last_call_duration: ({ lastCallDuration }) => lastCallDuration || 0,
  last_call_timestamp: ({ lastCallTimestamp }) => seconds(lastCallTimestamp),
  properties: ({ properties }) => JSON.stringify(properties ?? {}),
  local_properties: ({ localProperties }) => (localProperties ? JSON.stringify(localProperties) : ''),
  last_message: ({ lastMessage }) => lastMessage || '',
  last_message_id: ({ lastMessageId }) => lastMessageId || '',
};
const names = Object.keys(columns);
const place = (name: string): string => `?${names.indexOf(name) + 1}`;

/** For both statements below, which name their values by number. */
export const contactValues = (contact: Contact, account: string): Value[] =>
  Object.values(columns).map((valueOf) => valueOf(contact, account));

/** Changes no row when there is one for this id. */
export const INSERT_CONTACT = `insert into contacts (${names.join(', ')}) values (${names.map(place).join(', ')})
  on conflict (account, contact_id) do nothing`;

/** A record that knows neither its server id nor its last call leaves them as they are stored. */
const change = (name: string): string =>
  ['remote_id', 'last_call_timestamp'].includes(name)
    ? `${name} = ifnull(nullif(${place(name)}, ''), ${name})`
    : `${name} = ${place(name)}`;
const [, , ...changeable] = names;
export const UPDATE_CONTACT = `update contacts set ${changeable.map(change).join(', ')}
  where account = ${place('account')} and contact_id = ${place('contact_id')}`;

/** The columns of the fields that can be changed one by one. */
const columnOf = {
  remote_id: 'remote_id',
  uri: 'uri',
  uris: 'uris',
  email: 'email',
  photo: 'photo',
  timestamp: 'timestamp',
  name: 'name',
  organization: 'organization',
  unread: 'unread_messages',
  tags: 'tags',
  participants: 'participants',
  publicKey: 'public_key',
  direction: 'direction',
  lastCallMedia: 'last_call_media',
  conference: 'conference',
  lastCallId: 'last_call_id',
  lastCallDuration: 'last_call_duration',
  lastCallTimestamp: 'last_call_timestamp',
  properties: 'properties',
  localProperties: 'local_properties',
  lastMessage: 'last_message',
  lastMessageId: 'last_message_id',
} as const satisfies Partial<Record<keyof Contact, string>>;
export type StoredField = keyof typeof columnOf;

/** Writes some fields as the contact has them, and leaves whoever was removed for good as they are. */
export function changeStatement(
  contact: Contact,
  fields: readonly StoredField[],
  account: string,
): { text: string; values: Value[] } {
  const changed = fields.map((field) => columnOf[field]);
  const text = `update contacts set ${changed.map((name) => `${name} = ?`).join(', ')}
    where account = ? and contact_id = ? and ifnull(deleted, 0) = 0`;
  return { text, values: [...changed.map((name) => columns[name]!(contact, account)), account, contact.id] };
}

/** A stored contact's fields, but for its id, address and name. */
export function storedFields(row: Row): Partial<Contact> {
  const time = Number(row['timestamp']);
  const lastCall = row['last_call_timestamp'];
  return {
    remote_id: text(row['remote_id']),
    uris: items(row['uris']),
    organization: text(row['organization']),
    email: text(row['email']),
    photo: text(row['photo']) || null,
    publicKey: text(row['public_key']),
    direction: text(row['direction']),
    tags: items(row['tags']),
    participants: items(row['participants']),
    unread: items(row['unread_messages']),
    lastCallId: text(row['last_call_id']),
    lastCallMedia: items(row['last_call_media']),
    lastCallDuration: Number(row['last_call_duration']),
    lastCallTimestamp: typeof lastCall === 'number' ? new Date(lastCall * 1000) : null,
    lastMessage: text(row['last_message']) || null,
    lastMessageId: text(row['last_message_id']) || null,
    timestamp: time ? new Date(time * 1000) : new Date(),
    properties: record(row['properties']) ?? {},
    localProperties: (record(row['local_properties']) as LocalProperties) ?? { autoanswer: false, caregiver: false },
    deleted: isTombstone(row),
    deletedTimestamp: text(row['deleted_timestamp']) || null,
    storagePurged: text(row['storage_purged']) || null,
  };
}

export const isTombstone = ({ deleted }: Row): boolean => Number(deleted) === 1;

function joined(items: readonly string[] | undefined): string {
  return (items ?? []).join(',');
}

function seconds(date: Date | null | undefined): number | null {
  return date ? Math.floor(date.getTime() / 1000) : null;
}

function text(value: Value | undefined): string {
  return typeof value === 'string' ? value : String(value ?? '');
}

/** An empty column is an empty list, not a list with one empty text. */
function items(value: Value | undefined): string[] {
  const all = text(value);
  return all ? all.split(',').flatMap((item) => item.trim() || []) : [];
}

function record(value: Value | undefined): Record<string, unknown> | null {
  if (!value) return null;
  try {
    const parsed: unknown = JSON.parse(text(value));
    if (typeof parsed === 'object' && !Array.isArray(parsed)) return parsed as Record<string, unknown> | null;
  } catch {}
  timestampedLog('[contacts] stored properties are unreadable');
  return null;
}
