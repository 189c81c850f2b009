import { type Given, isRecord, listOf, recordOf, writtenText } from '../foundation/outsideInput';
import { phone } from '../platform/phone';

/**
 * Who has written what to the server's address book: each object carries a stamp of the device that wrote it last, and the
 * log tells it to whoever looks for the cause of a change.
 */

type Kind = 'contact' | 'group';
type Fingerprint = (object: unknown) => string;

const SNAPSHOT_VERSION = 1;
const STAMP_KEYS = ['modified_by', 'modified_agent', 'modified_at', 'modified_reason', 'modified_hash'] as const;
type Stamp = Record<(typeof STAMP_KEYS)[number], string>;

/** Fingerprint and name by id. */
type Known = Record<string, [fingerprint: string, name: string]>;
export interface OriginSnapshot {
  v: number;
  contacts: Known;
  groups: Known;
}

interface OriginChange {
  op: 'add' | 'update' | 'remove';
  kind: Kind;
  id: string;
  name: string;
  /** The name before. */
  was: string | null;
  origin: string;
}

/** Only what the user sees as the contact: flags and pictures don't count. */
export const contactFingerprint: Fingerprint = (object) => {
  const { dialog, name, presence, uris } = recordOf(object);
  return digest({
    dialog: policyOf(dialog),
    name: writtenText(name),
    presence: policyOf(presence),
    uris: addressesOf(uris),
  });
};

export const groupFingerprint: Fingerprint = (object) => {
  const { contacts, name } = recordOf(object);
  const members = listOf(contacts).map((one) => writtenText(isRecord(one) ? one['id'] : one));
  return digest({ contacts: members.filter(Boolean).sort(), name: writtenText(name) });
};

const fingerprintFor = (kind: Kind): Fingerprint => (kind === 'group' ? groupFingerprint : contactFingerprint);

const utcTimestamp = (time = Date.now()): string => new Date(time).toISOString().replace(/\.\d+Z$/, 'Z');

/** The payload with its stamp. A write that changes nothing to be seen leaves the object to whoever wrote it before. */
export function stampPayload<Payload extends object>(
  kind: Kind,
  payload: Payload,
  current: object | null | undefined,
  author: { deviceId: string; agent: string; reason: string; now?: number },
): Payload {
  const fingerprint = fingerprintFor(kind);
  const hash = fingerprint(payload);
  const attributes: Given = { ...recordOf(recordOf(payload)['attributes']) };
  if (!current || fingerprint(current) !== hash) {
    const stamp: Stamp = {
      modified_by: author.deviceId,
      modified_agent: author.agent,
      modified_at: utcTimestamp(author.now),
      modified_reason: author.reason,
      modified_hash: hash,
    };
    Object.assign(attributes, stamp);
  } else {
    const before = stampOf(current);
    for (const key of STAMP_KEYS) {
      if (before[key]) attributes[key] = before[key];
      else delete attributes[key];
    }
  }
  return { ...payload, attributes };
}

function describeOrigin(object: unknown, fingerprint: Fingerprint, ownDevice: string): string {
  const stamp = stampOf(object);
  if (!stamp.modified_by && !stamp.modified_hash) return 'by a client that does not stamp (never stamped)';
  const isOwn = ownDevice !== '' && stamp.modified_by === ownDevice;
  const who = isOwn ? 'this device' : `${stamp.modified_agent || '?'} device ${stamp.modified_by || '?'}`;
  const why = stamp.modified_reason ? ` (${stamp.modified_reason})` : '';
  const lastStamp = `${who} at ${stamp.modified_at || '?'}${why}`;
  return stamp.modified_hash === fingerprint(object)
    ? `by ${lastStamp}`
    : `by a client that does not stamp, after the last stamp: ${lastStamp}`;
}

/** `changes` is null when there is nothing to compare with. */
export function diffDocument(
  document: { contacts?: readonly unknown[]; groups?: readonly unknown[] },
  previous: OriginSnapshot | null,
  ownDevice: string,
): { changes: OriginChange[] | null; snapshot: OriginSnapshot } {
  const comparable = previous?.v === SNAPSHOT_VERSION ? previous : null;
  const [contacts, contactChanges] = diff('contact', document.contacts, comparable?.contacts, ownDevice);
  const [groups, groupChanges] = diff('group', document.groups, comparable?.groups, ownDevice);
  return {
    changes: comparable && [...contactChanges, ...groupChanges],
    snapshot: { v: SNAPSHOT_VERSION, contacts, groups },
  };
}

function diff(
  kind: Kind,
  objects: readonly unknown[] = [],
  before: Known = {},
  ownDevice: string,
): [known: Known, changes: OriginChange[]] {
  const fingerprint = fingerprintFor(kind);
  const known: Known = {};
  const changes: OriginChange[] = [];
  for (const object of objects) {
    const id = writtenText(recordOf(object)['id']);
    if (!id) continue;
    const [hash, name] = [fingerprint(object), writtenText(recordOf(object)['name'])];
    known[id] = [hash, name];
    const old = Object.hasOwn(before, id) ? before[id]! : null;
    if (old?.[0] === hash) continue;
    const origin = describeOrigin(object, fingerprint, ownDevice);
    changes.push({ op: old ? 'update' : 'add', kind, id, name, was: old?.[1] ?? null, origin });
  }
  for (const [id, [, name]] of Object.entries(before)) {
    if (Object.hasOwn(known, id)) continue;
    const origin = 'by an unknown device (a removal carries no stamp)';
    changes.push({ op: 'remove', kind, id, name, was: null, origin });
  }
  return [known, changes];
}

export function formatChanges(changes: readonly OriginChange[], cap = 50): string[] {
  const lines = changes.slice(0, cap).map(({ id, kind, name, op, origin, was }) => {
    const renamed = was !== null && was !== name ? ` (was ${JSON.stringify(was)})` : '';
    return `${op} ${kind} ${id} ${JSON.stringify(name)}${renamed} -- ${origin}`;
  });
  const left = changes.length - cap;
  return left > 0 ? [...lines, `... ${left} more not listed (cap ${cap})`] : lines;
}

/** Null when there is none that can be read. */
export function parseSnapshot(stored: string | null): OriginSnapshot | null {
  try {
    const snapshot = JSON.parse(stored ?? '') as OriginSnapshot | null;
    return snapshot?.v === SNAPSHOT_VERSION ? snapshot : null;
  } catch {
    return null;
  }
}

const digest = (content: Given): string => phone.crypto.sha1(JSON.stringify(content)).slice(0, 16);

function stampOf(object: unknown): Stamp {
  const attributes = recordOf(recordOf(object)['attributes']);
  return Object.fromEntries(STAMP_KEYS.map((key) => [key, writtenText(attributes[key])])) as Stamp;
}

function policyOf(value: unknown): [policy: string, subscribe: boolean] {
  const { policy, subscribe } = recordOf(value);
  const subscribes = typeof subscribe === 'string' ? /^(true|1)$/i.test(subscribe.trim()) : Boolean(subscribe);
  return [writtenText(policy ?? 'default'), subscribes];
}

function addressesOf(value: unknown): [uri: string, type: string][] {
  const pairs = listOf(value).map((entry): [string, string] =>
    isRecord(entry) ? [writtenText(entry['uri']).trim(), writtenText(entry['type'])] : [writtenText(entry).trim(), ''],
  );
  return pairs.sort(([uri, type], [otherUri, otherType]) => compare(uri, otherUri) || compare(type, otherType));
}

/** Plain text order: the same on every device. */
const compare = (one: string, other: string): number => (one < other ? -1 : one > other ? 1 : 0);
