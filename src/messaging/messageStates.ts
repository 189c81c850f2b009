import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { MessageState, StateReport } from '../nuvrartc/types';
import type { Value } from '../platform/database';
import { wholeReport } from './longTexts';
import { messageStateColumns, messageStateLaterStates, type ShownState, shownFlags } from './messageStateRules';
import { CHUNK_THRESHOLD_BYTES } from './textChunks';

/**
 * Of a long text that an earlier run of the app was sending, the server may have only the first part. What is reported of
 * that says nothing about the others: all of them go once more.
 */
const HALF_SENT = `pending = 1 and content_type in ('text/plain', 'text/html')
  and length(cast(content as blob)) > ${CHUNK_THRESHOLD_BYTES}`;

/** What the server and the peer report about a message, in its row and in the open chat. */
export const messageStates = operations({
  messageStateChanged(id: string, state: MessageState, { code = 0, reason }: StateReport): void {
    if (state === 'failed' && (code > 500 || code === 408)) {
      timestampedLog(`[message] ${id} failed on the server: ${code} ${reason}`);
    }
    void followReport(this, id, state);
  },

  /** "stale": the message is further on already. */
  async updateMessageState(id: string, state: MessageState, origin: string): Promise<boolean | 'stale'> {
    if (!messageStateColumns(state)) {
      timestampedLog(`[message] ${id}: invalid state "${state}" from ${origin}`);
      return false;
    }
    const report = wholeReport(this._chunkPartToVisible, id, state);
    if (!report) return true;
    const changes = { ...messageStateColumns(report.state), state: report.state };
    const tooLate = messageStateLaterStates(report.state);
    try {
      const changed = await this._changeMessageRow(
        report.id,
        changes,
        tooLate,
        this._textsUnderway.has(report.id) ? 'true' : `(${HALF_SENT}) is not true`,
      );
      if (changed === 0) return tooLate.length > 0 ? 'stale' : true;
    } catch (error) {
      timestampedLog(`[message] ${id}: the state "${state}" was not stored:`, (error as Error).message);
      return false;
    }
    this._textsUnderway.delete(report.id);
    await this.updateRenderMessageState(report.id, report.state);
    return true;
  },

  /** From the phone's own attempts. Without a connection a failure only means that the message waits for the next one. */
  async outgoingMessageStateChanged(id: string, state: MessageState): Promise<void> {
    if (state !== 'accepted' && (state !== 'failed' || !this.canSend())) return;
    const report = wholeReport(this._chunkPartToVisible, id, state);
    if (!report) return;
    try {
      const changes = { ...messageStateColumns(report.state) };
      const changed = await this._changeMessageRow(report.id, changes, messageStateLaterStates(report.state));
      if (changed === 0) return;
    } catch (error) {
      timestampedLog(`[message] ${id}: the state "${state}" was not stored:`, (error as Error).message);
      return;
    }
    this._textsUnderway.delete(report.id);
    await this.updateRenderMessageState(report.id, report.state);
  },

  /**
   * Answers how many rows changed: none when the message is in one of the states in `unless`. Two accounts of one phone
   * can write to each other, and then both have the message.
   */
  async _changeMessageRow(
    id: string,
    changes: Record<string, Value>,
    unless: MessageState[] = [],
    where = 'true',
  ): Promise<number> {
    const assignments = Object.keys(changes).map((column) => `${column} = ?`);
    const { rowsAffected } = await this.ExecuteQuery(
      `update messages set ${assignments.join(', ')} where account = ? and msg_id = ?
       and ifnull(state, '') not in (${unless.map(() => '?').join(', ')}) and ${where}`,
      [...Object.values(changes), this.state.accountId, id, ...unless],
    );
    return rowsAffected;
  },

  /** The bubble in the open chat, if it is there. */
  async updateRenderMessageState(id: string, state: ShownState, fileUrl?: string): Promise<void> {
    const flags = shownFlags[state];
    const shown = this._shownMessage(id);
    if (!flags || !shown) return;
    if (fileUrl && shown.metadata) shown.metadata.url = fileUrl;
    if (state === 'displayed' && !shown.received) this.playMessageSound('outgoing');
    this._patchContactMessage(id, { ...shown, ...flags });
  },
});

/** The peer may be quicker than this phone, which still stores what another device of the user has sent. */
async function followReport(root: Nuvra, id: string, state: MessageState): Promise<void> {
  const isHere = async (): Promise<boolean> => root._chunkPartToVisible.has(id) || root._isStored(id);
  if (root._ownCopiesUnderway.size > 0 && !(await isHere())) await Promise.all(root._ownCopiesUnderway);
  if (root._isBehind() && !(await isHere()) && root._isBehind()) await root._keepEarlyReport(id, state);
  else await root.updateMessageState(id, state, 'messageStateChanged');
}
