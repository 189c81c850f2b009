import { hasTag } from '../contacts/contactTags';
import { isDeletedContact } from '../contacts/deletionMarks';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { phone } from '../platform/phone';
import { unreadByAddress } from './unreadDrift';

/** Brings the number on the app's icon, and on Android the phone's own counts, in line with the contacts. */
export const unreadTotals = operations({
  updateTotalUnread(): void {
    const { allContacts, appState } = this.state;
    const isAndroid = phone.device.os === 'android';
    const listed = allContacts.filter((contact) => !isDeletedContact(contact) && !hasTag(contact, 'blocked'));
    const counts = unreadByAddress(listed);
    const total = listed.reduce((sum, { unread }) => sum + unread.length, 0);
    const before = this._lastUnreadSnapshot;
    const changed = Object.keys({ ...before, ...counts }).filter((address) => before[address] !== counts[address]);

    // Pushes have counted while the app was away: the first look after that puts it right, changed or not.
    const done = isAndroid ? '_orphanReconcileDoneThisForeground' : '_iosBadgeSyncedThisForeground';
    const isFirstLook = appState === 'active' && allContacts.length > 0 && !this[done];
    if (isFirstLook) this[done] = true;
    else if (changed.length === 0 && total === this._lastUnreadTotal) return;

    this._lastUnreadSnapshot = counts;
    this._lastUnreadTotal = total;
    phone.notifications.setBadge(total);
    if (!isAndroid || appState !== 'active') return;
    for (const address of changed) {
      if (counts[address]) this._nativeSetUnread(address, counts[address]);
      else this._nativeResetUnread(address);
    }
    if (isFirstLook) void resetOrphanedCounts(this);
  },
});

/** What the phone still counts although the app shows it as read. */
async function resetOrphanedCounts(root: Nuvra): Promise<void> {
  try {
    const native = await phone.modules.UnreadModule?.getAllUnread();
    for (const address of Object.keys(native ?? {})) {
      const isRead = !root._lastUnreadSnapshot[address] && root.contactIndex.get(address);
      if (isRead) root._nativeResetUnread(address);
    }
  } catch (error) {
    console.warn('getAllUnread failed:', error);
  }
}
