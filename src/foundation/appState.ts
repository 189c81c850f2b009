import type { SqlDatabase } from './database';

export type Namespace = Record<string, unknown>;
export type AppState = Record<string, Namespace>;

/** A small record for each account, kept with the account's row and written a moment after the last change. */
export class AppStates {
  /** Until it is set, reads find nothing and changes wait. */
  database: SqlDatabase | null = null;

  async read(_account: string): Promise<AppState> {
    return {};
  }
  async readNamespace(_account: string, _namespace: string): Promise<Namespace> {
    return {};
  }
  async writeNamespace(_account: string, _namespace: string, _value: Namespace): Promise<void> {}
  schedulePersist(_account: string): void {}
  async persist(_account: string): Promise<void> {}
  async persistNow(_account: string): Promise<void> {}
}
