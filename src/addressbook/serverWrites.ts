import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { AB_WRITE_TIMEOUT_MS } from '../foundation/constants';
import { USER_AGENT } from '../foundation/deviceTexts';
import { timestampedLog } from '../foundation/log';
import type { AddressBook, AddressBookEvents, Done, WriteError } from '../nuvrartc/types';
import type { ChangeNote } from './changeNotice';
import { stampPayload } from './originStamp';

/** "held back": nothing may be written yet. "refused": the server would only refuse it again. */
export type WriteOutcome = 'done' | 'held back' | 'failed' | 'refused';
type Operation = (done: Done) => void;

/** The writes of one account. */
export interface WriteTally {
  underway: number;
  /** Those that were held back count too. */
  failed: number;
  /** What the present run has written; null outside a run. */
  ofRun: string[] | null;
}

/** Whatever else is written in a run is a repair, which all devices make. */
const isUsers = (reason: string | null): boolean => reason === null || ['delete', 'restore'].includes(reason);

const methodTag = (label: string): string => {
  const [, method = ''] = /^(add|update|delete)/i.exec(label) ?? [];
  return { add: '[post] ', update: '[put] ', delete: '[delete] ' }[method.toLowerCase()] ?? '';
};

/** Every write to the server's address book goes through here. */
export const serverWrites = operations({
  /** Answers whether it was done; never fails. `change` names the object for the user's other devices. */
  async _abExec(label: string, operation: Operation, change: ChangeNote | null = null): Promise<boolean> {
    return (await this._abWrite(null, label, operation, change)) === 'done';
  },

  /** The reason stands in the stamp that the object gets. */
  async _abExecWhy(
    reason: string,
    label: string,
    operation: Operation,
    change: ChangeNote | null = null,
  ): Promise<boolean> {
    return (await this._abWrite(reason, label, operation, change)) === 'done';
  },

  async _abWrite(
    reason: string | null,
    label: string,
    operation: Operation,
    change: ChangeNote | null,
  ): Promise<WriteOutcome> {
    // What a run had still to write when the user signed out: it counts for nobody.
    if (!this.state.accountId) return 'held back';
    const tally = this._abWrites;
    const holdBack = (why: string): WriteOutcome => {
      timestampedLog('[ab]', label, why);
      tally.failed += 1;
      return 'held back';
    };
    if (!this.state.addressBookServer) return holdBack('skipped — no server addressbook (addressBookServer=false)');
    if (!this._abWritesReady()) {
      const { registrationState } = this.state;
      const facts = [
        registrationState === 'registered',
        this.state.connection?.state === 'ready',
        this._abServerFetched,
      ];
      const [registered, ready, fetched] = facts;
      return holdBack(
        `deferred - writes not ready (registered=${registered} connReady=${ready} serverFetched=${fetched})`,
      );
    }
    const prefix = `[ab] ${this._abCtx}${methodTag(label)}${label}`;
    tally.ofRun?.push(label);
    tally.underway += 1;
    const outcome = await abAwaitWrite(this, prefix, reason, operation);
    tally.underway -= 1;
    if (outcome !== 'done') tally.failed += 1;
    else if (change && tally === this._abWrites) this._abNoteChange(change, isUsers(reason));
    return outcome;
  },

  /** Nothing is written before the server's own book has been seen. */
  _abWritesReady(): boolean {
    const { accountId, registrationState } = this.state;
    const blockers = [
      registrationState !== 'registered' && 'not registered',
      this.state.connection?.state !== 'ready' && 'connection not ready',
      !this._abServerFetched && 'no server snapshot yet',
    ].filter(Boolean);
    const isReady = blockers.length === 0;
    if (isReady !== this._abWritesReadyLast) {
      this._abWritesReadyLast = isReady;
      const age = Date.now() - this._abBootAt;
      timestampedLog(
        isReady
          ? `[ab] [lifecycle] writes ENABLED for ${accountId} (${age}ms since launch)`
          : `[ab] [lifecycle] writes BLOCKED for ${accountId} — ${blockers.join(', ')}`,
      );
    }
    return isReady;
  },

  /** Each contact and group that this phone writes says so. */
  _abInstallOriginStamping(book: AddressBook): void {
    if (this._abStamped.has(book)) return;
    this._abStamped.add(book);
    const stamped = <Payload extends { id: string }>(
      kind: 'contact' | 'group',
      write: (payload: Payload, done: Done) => void,
      find: (id: string) => object | undefined,
    ): typeof write => {
      const plain = write.bind(book);
      return (payload, done) => {
        let signed = payload;
        try {
          const reason = this._abWriteReason || this._abCtx.replace(/[[\]\s]/g, '');
          const author = { deviceId: this.deviceId, agent: USER_AGENT, reason };
          signed = stampPayload(kind, payload, find.call(book, payload.id), author);
        } catch (error) {
          timestampedLog(`[ab] [origin] cannot stamp ${kind} ${payload.id}: ${(error as Error).message}`);
        }
        plain(signed, done);
      };
    };
    Object.assign(book, {
      addContact: stamped('contact', book.addContact, book.getContact),
      updateContact: stamped('contact', book.updateContact, book.getContact),
      addGroup: stamped('group', book.addGroup, book.getGroup),
      updateGroup: stamped('group', book.updateGroup, book.getGroup),
    });
  },

  async _abUpdateFailed(event: AddressBookEvents['dataUpdateFailed'][0]): Promise<void> {
    const { error, id, retryable, type } = event;
    if (type !== 'contact') return;
    const contact = this.state.allContacts.find(({ remote_id }) => remote_id === id);
    const address = contact ? this._abRules.normalizeUri(contact.uri) : '';
    if (retryable !== false) {
      if (!contact) return timestampedLog(`[ab] [put] update failed (retryable) for unknown id=${id} — ${error}`);
      await this._abQueue.add(address);
      return timestampedLog(`[ab] [put] update failed (retryable) — queued for retry: ${address} — ${error}`);
    }
    timestampedLog(
      `[ab] [put] update PERMANENTLY rejected (not retryable) id=${id}${contact ? ` (${address})` : ''} — ${error}`,
    );
    if (!contact) return;
    await this._abQueue.remove(address);
    if (!/404|not\s*found/i.test(error)) return;
    await this.changeContact(contact.id, () => ({ remote_id: '' }), 'addressbook-replicate-id');
    timestampedLog(`[ab] [put] cleared stale remote_id for ${address} (server 404) — re-creating on server`);
    await this._abReplicateToServer(contact);
  },
});

function abAwaitWrite(root: Nuvra, prefix: string, reason: string | null, operation: Operation): Promise<WriteOutcome> {
  return new Promise((settle) => {
    const stopWaiting = root.app.owned.after(AB_WRITE_TIMEOUT_MS, () => {
      timestampedLog(`${prefix} TIMED OUT after 20s — no callback from the addressbook client`);
      settle('failed');
    });
    const done = (error?: WriteError | null): void => {
      stopWaiting();
      timestampedLog(error ? `${prefix} FAILED: ${error.message || error}` : `${prefix} ok`);
      if (error?.isOutdated) root._abHasConflict = true;
      if (!error) settle('done');
      else settle(error.retryable === false ? 'refused' : 'failed');
    };
    const before = root._abWriteReason;
    root._abWriteReason = reason ?? '';
    try {
      operation(done);
    } catch (error) {
      stopWaiting();
      timestampedLog(`${prefix} threw ${(error as Error).message}`);
      settle('failed');
    } finally {
      root._abWriteReason = before;
    }
  });
}
