import type { Contact } from './contact';

/**
 * Every save puts a new record into the list, and old ones stay in hands: a call keeps its contact while messages come
 * in. Whoever saves such an old record wants to store what they changed, and not what was true when they got it.
 */
export class RecordVersions {
  private readonly saved = new WeakMap<Contact, Contact>();

  /** Remembers the record as it is stored now. */
  note(contact: Contact): void {
    const copies = Object.entries(contact).map(([field, value]) => [field, Array.isArray(value) ? [...value] : value]);
    this.saved.set(contact, Object.fromEntries(copies) as Contact);
  }

  /** The record to store: the latest one, with what is new about the given one. */
  latest(contact: Contact, known: Contact | undefined): Contact {
    const before = this.saved.get(contact);
    if (!known || !before || known === contact) return contact;
    return Object.assign(known, changes(before, contact, known));
  }
}

function changes(before: Contact, after: Contact, known: Contact): Partial<Contact> {
  const changed: Record<string, unknown> = {};
  for (const field of Object.keys(after) as (keyof Contact)[]) {
    const [was, is, now] = [before[field], after[field], known[field]];
    if (Array.isArray(was) && Array.isArray(is) && Array.isArray(now)) changed[field] = changedList(was, is, now);
    else if (was !== is) changed[field] = is;
  }
  return changed;
}

/** Adds what was added, and removes what was removed. */
function changedList(before: readonly string[], after: readonly string[], known: readonly string[]): string[] {
  const kept = known.filter((item) => after.includes(item) || !before.includes(item));
  return [...new Set([...kept, ...after.filter((item) => !before.includes(item))])];
}
