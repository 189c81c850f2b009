import { operations } from '../core/operations';
import { auditContactDeletion } from '../foundation/deletionAudit';
import type { Contact } from './contact';
import { burstSummary, QUIET_MS, withDeletion } from './deletionBurst';

/** Every deletion leaves its line where the user's support finds it. */
export const deletionRecords = operations({
  _auditContactEvent(
    kind: string,
    contact: Partial<Pick<Contact, 'uri' | 'id' | 'remote_id'>> | null,
    reason: string,
    detail = '',
  ): void {
    const address = contact?.uri ? this._abRules.normalizeUri(contact.uri) : '?';
    const ids = `id=${contact?.id || '?'} remote_id=${contact?.remote_id || '∅'}`;
    auditContactDeletion(`${kind} uri=${address} reason=${reason || 'unknown'} ${ids} ${detail}`);
  },

  _noteContactDeletion(address: string, reason: string): void {
    this._deleteBurst = withDeletion(this._deleteBurst, address, reason, Date.now());
    this._stopBurstTimer?.();
    this._stopBurstTimer = this._session.after(QUIET_MS, () => this._flushContactDeleteBurst());
  },

  /** Writes the summary of a burst that has been quiet for at least this long. */
  _flushContactDeleteBurst(quietMs = 0): void {
    const burst = this._deleteBurst;
    if (!burst || (quietMs > 0 && Date.now() - burst.last < quietMs)) return;
    this._stopBurstTimer?.();
    this._deleteBurst = null;
    const summary = burstSummary(burst);
    if (summary) auditContactDeletion(summary);
  },
});
