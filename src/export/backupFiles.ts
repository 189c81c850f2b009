import { storedFields } from '../contacts/contactRow';
import { withoutRights } from '../contacts/contactTags';
import { textOrEmpty } from '../foundation/outsideInput';
import type { Row, Value } from '../platform/database';

export const CONTACTS_PREFIX = 'contacts-local-';
export const MESSAGES_PREFIX = 'messages-local-';

export interface MessageBackup {
  path: string;
  name: string;
  /** ISO text; empty when unknown. */
  timestamp: string;
}

export interface ContactBackup extends MessageBackup {
  total: number;
  /** How many of them nobody here is known by. */
  newCount: number;
}

export interface BackedUpContact {
  contact_id?: string;
  remote_id?: string;
  uri?: string;
  uris?: string[];
  name?: string;
  organization?: string;
  email?: string;
  tags?: string[];
  public_key?: string;
  properties?: string | Record<string, unknown>;
  local_properties?: string | Record<string, unknown>;
}

export const backupName = (prefix: string, at: string): string => `${prefix}${at.replace(/[:.]/g, '-')}.json`;

export const isBackup = (prefix: string, name: string): boolean => name.startsWith(prefix) && name.endsWith('.json');

/** When the backup was made, without opening it. */
export function timeInName(name: string): string {
  const [, middle] = /^messages-local-(.+)\.json$/.exec(name) ?? [];
  if (!middle) return '';
  const date = new Date(middle.replace(/T(\d\d)-(\d\d)-(\d\d)-(\d{3})Z$/, 'T$1:$2:$3.$4Z'));
  return Number.isNaN(date.getTime()) ? '' : date.toISOString();
}

const listOf = (value: Value | undefined): string[] =>
  textOrEmpty(value)
    .split(',')
    .map((piece) => piece.trim())
    .filter(Boolean);

/** Secrets of calls are for this phone alone, and no restore reads them. */
function withoutCallSecrets(localProperties: string): string {
  try {
    const { zrtp: _, ...others } = JSON.parse(localProperties) as Record<string, unknown>;
    return JSON.stringify(others);
  } catch {
    return '';
  }
}

/** Whoever is in the Deleted folder may do no more than a stranger when they come back. */
export function asStranger(row: Row): Row {
  const { localProperties, tags } = withoutRights({ tags: [], ...storedFields(row) });
  return { ...row, tags: tags.join(), local_properties: JSON.stringify(localProperties) };
}

export const backedUpContact = (row: Row): Record<string, unknown> => ({
  contact_id: row['contact_id'],
  remote_id: textOrEmpty(row['remote_id']),
  uri: row['uri'],
  uris: listOf(row['uris']),
  name: textOrEmpty(row['name']),
  organization: textOrEmpty(row['organization']),
  email: textOrEmpty(row['email']),
  tags: listOf(row['tags']),
  public_key: textOrEmpty(row['public_key']),
  timestamp: row['timestamp'],
  properties: textOrEmpty(row['properties']),
  local_properties: row['local_properties'] ? withoutCallSecrets(textOrEmpty(row['local_properties'])) : '',
});

export interface Conversation {
  uri: string;
  total: number;
  newCount: number;
}

/** With whom each message was exchanged, from the account that the backup was made of. */
export function peerOf({ from_uri, to_uri, direction }: Row, account: string): string {
  if (from_uri === account) return textOrEmpty(to_uri) || '(unknown)';
  if (to_uri === account) return textOrEmpty(from_uri) || '(unknown)';
  return textOrEmpty(direction === 'incoming' ? from_uri : to_uri) || '(unknown)';
}

export function conversationsOf(rows: readonly Row[], account: string, isNew: (row: Row) => boolean): Conversation[] {
  const found = new Map<string, Conversation>();
  for (const row of rows) {
    const uri = peerOf(row, account);
    const conversation = found.get(uri) ?? { uri, total: 0, newCount: 0 };
    conversation.total += 1;
    if (isNew(row)) conversation.newCount += 1;
    found.set(uri, conversation);
  }
  return [...found.values()].sort((one, other) => other.total - one.total || one.uri.localeCompare(other.uri));
}
