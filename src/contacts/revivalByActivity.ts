import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { Contact } from './contact';
import { hasTag } from './contactTags';
import { isSameAddress } from './conversationRows';

/** However many messages arrive from a stranger, the graveyard is asked only this often. */
const GRAVEYARD_ASKED_EVERY_MS = 5000;

export const revivalByActivity = operations({
  /** Who writes or calls after being deleted comes back, with the whole conversation. */
  async _reviveDeletedContactForActivity(
    address: string,
    timeMs: number,
    activity: string,
    { skipTombstone = false }: { skipTombstone?: boolean } = {},
  ): Promise<void> {
    const caller = address?.trim().toLowerCase();
    const { accountId } = this.state;
    if (!caller || !accountId || isSameAddress(caller, accountId)) return;
    const time = Number.isFinite(timeMs) ? timeMs : Date.now();
    try {
      // Two messages at once: the second finds the contact that the first has brought back.
      await this._revivalTurns.take(caller, async () => {
        const deleted = await findDeleted(this, caller, skipTombstone);
        if (!deleted || time <= deleted.since) return;
        // What a blocked person writes is refused. From the graveyard they return, or nobody would know of the block.
        if (hasTag(deleted.contact, 'blocked') && !deleted.contact.deleted) return;
        timestampedLog('[trash]', caller, 'comes back by a', activity);
        const [contact] = await this._bringBack([deleted.contact], 'active');
        void this._tellServerOfRevival(contact!); // a call doesn't ring later because the server is slow
      });
    } catch (error) {
      timestampedLog('[trash]', caller, 'not revived:', error);
    }
  },
});

interface Deleted {
  contact: Contact;
  /** Milliseconds since 1970. */
  since: number;
}

function inDeletedFolder(contact: Contact): Deleted | null {
  const mark = contact.deletedTimestamp || contact.storagePurged;
  return mark ? { contact, since: Date.parse(mark) } : null;
}

async function findDeleted(root: Nuvra, address: string, skipTombstone: boolean): Promise<Deleted | null> {
  const known = root.lookupContact(address);
  if (known && !known.deleted) return inDeletedFolder(known);
  const now = Date.now();
  if (skipTombstone || now - (root._reviveCheckedAt.get(address) ?? 0) < GRAVEYARD_ASKED_EVERY_MS) return null;
  const contact = await root._tombstoneAt(address);
  // A tombstone is looked up again: the next message may be newer than it.
  if (!contact) root._reviveCheckedAt.set(address, now);
  return contact && { contact, since: Date.parse(contact.deletedTimestamp ?? '') || 0 };
}
