import type { Contact } from './contact';

type Fields = Record<string, unknown>;

/** What a record said when it was read or last stored. Copies of the record take it along. */
const STORED = Symbol('stored');
type Versioned = Contact & { [STORED]?: Contact | undefined };

/** To be called with what the row says, or is about to say. */
export function noteStored(contact: Versioned): void {
  contact[STORED] = { ...contact, [STORED]: undefined } as Versioned;
}

/** To be called when only some fields were stored. Answers the record. */
export function noteChanged(contact: Versioned, change: Partial<Contact>): Contact {
  if (contact[STORED]) contact[STORED] = { ...contact[STORED], ...change };
  return contact;
}

/**
 * The record to store: the latest one, with what is new about the given one. Every save puts a new record into the list,
 * and old ones stay in hands: a call keeps its contact while messages come in. Whoever saves such an old record wants to
 * store what they changed, and not what was true when they got it.
 */
export function latestRecord(given: Versioned, known: Contact | undefined): Contact {
  const before = given[STORED];
  return known && before && known !== given ? Object.assign(known, merged(before, given, known)) : given;
}

/** The present value, with what has changed from one to the other. */
export function merged(before: unknown, after: unknown, present: unknown): unknown {
  if (before === after) return present;
  if (Array.isArray(before) && Array.isArray(after) && Array.isArray(present)) {
    const kept = present.filter((item) => after.includes(item) || !before.includes(item));
    return [...new Set([...kept, ...after.filter((item) => !before.includes(item))])];
  }
  if (isRecord(before) && isRecord(after) && isRecord(present)) {
    const keys = Object.keys({ ...present, ...after }).filter((key) => key in after || !(key in before));
    return Object.fromEntries(keys.map((key) => [key, merged(before[key], after[key], present[key])]));
  }
  return after;
}

function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value) && !(value instanceof Date);
}
