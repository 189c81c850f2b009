import type { Value } from '../platform/database';
import { phone } from '../platform/phone';
import type { SqlDatabase, SqlResultSet } from './database';
import { timestampedLog } from './log';
import { isRecord } from './outsideInput';

export type Namespace = Record<string, unknown>;
export type AppState = Record<string, Namespace>;

const PERSIST_DELAY_MS = 250;

/** What cannot be read as a record counts as empty. */
function parseAppState(stored: unknown): AppState {
  try {
    const state: unknown = JSON.parse(String(stored));
    return isRecord(state) ? (state as AppState) : {};
  } catch {
    return {};
  }
}

/** A small record for each account, kept in the account's row and written a moment after the last change. */
export class AppStates {
  /** Until it is set, nothing can be read, and changes wait. */
  database: SqlDatabase | null = null;
  private readonly known = new Map<string, AppState>();
  /** Changes of accounts whose record could not be read: stored alone, they would replace what was not read. */
  private readonly waiting = new Map<string, AppState>();
  private readonly timers = new Map<string, number>();

  /** The live record: whoever reads it later sees its changes. */
  async read(account: string): Promise<AppState> {
    if (!account) return {};
    const known = this.known.get(account);
    if (known) return known;
    let stored: AppState;
    try {
      stored = await this.fetch(account);
    } catch (error) {
      console.log('_readAppState failed', (error as Error).message);
      return this.waitingFor(account);
    }
    // Of two first readers the faster one's record counts: it may have changes already.
    const faster = this.known.get(account);
    if (faster) return faster;
    const state = this.waitingFor(account);
    if (Object.keys(state).length > 0) this.schedulePersist(account); // when it was due, nothing could be stored
    Object.assign(state, { ...stored, ...state });
    this.waiting.delete(account);
    this.known.set(account, state);
    return state;
  }

  async readNamespace(account: string, namespace: string): Promise<Namespace> {
    const value = (await this.read(account))[namespace];
    return isRecord(value) ? value : {};
  }

  async writeNamespace(account: string, namespace: string, value: Namespace): Promise<void> {
    if (!account || !namespace) return;
    (await this.read(account))[namespace] = value;
    this.schedulePersist(account);
  }

  schedulePersist(account: string): void {
    phone.timers.cancel(this.timers.get(account));
    this.timers.set(
      account,
      phone.timers.after(PERSIST_DELAY_MS, () => void this.persistNow(account)),
    );
  }

  async persistNow(account: string): Promise<void> {
    if (!account) return;
    this.unschedule(account);
    await this.persist(account);
  }

  async persist(account: string): Promise<void> {
    if (this.waiting.has(account)) {
      await this.read(account);
      this.unschedule(account);
    }
    const state = this.known.get(account);
    if (!state) return timestampedLog('[app_state] flush: skipped — no cache for', account);
    let text: string;
    try {
      text = JSON.stringify(state);
    } catch (error) {
      return timestampedLog('[app_state] flush: stringify failed', (error as Error).message);
    }
    try {
      await this.query('update accounts set app_state = ? where account = ?', [text, account]);
    } catch (error) {
      timestampedLog('[app_state] flush: SQL UPDATE failed', (error as Error).message);
    }
  }

  /** For an account that leaves this phone: what was kept for it must not come back with it. */
  forget(account: string): void {
    phone.timers.cancel(this.timers.get(account));
    for (const records of [this.timers, this.known, this.waiting]) records.delete(account);
  }

  /** Before the database closes. */
  async persistAll(): Promise<void> {
    await Promise.all([...this.timers.keys()].map((account) => this.persistNow(account)));
  }

  private unschedule(account: string): void {
    phone.timers.cancel(this.timers.get(account));
    this.timers.delete(account);
  }

  private waitingFor(account: string): AppState {
    const state = this.waiting.get(account) ?? {};
    this.waiting.set(account, state);
    return state;
  }

  private async fetch(account: string): Promise<AppState> {
    const { rows } = await this.query('select app_state from accounts where account = ?', [account]);
    return rows.length ? parseAppState(rows.item(0)['app_state']) : {};
  }

  private async query(text: string, values: Value[]): Promise<SqlResultSet> {
    if (!this.database) throw new Error('The database is not open');
    return this.database.execute(text, values);
  }
}
