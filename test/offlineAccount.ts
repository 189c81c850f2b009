import { onTestFinished } from 'vitest';
import type { PhoneOptions } from '../phone/PhoneOptions';
import type { Nuvra } from '../src/core/Nuvra';
import type { AppState } from '../src/core/state';
import { rowsOf } from '../src/foundation/database';
import type { Value } from '../src/platform/database';
import type { Phone } from '../src/platform/phone';
import { changeState } from './changeState';
import { memoryPhone } from './memoryPhone';
import { openApp } from './openApp';

export const OWN = 'alice@alpha.test';

export interface OfflineAccount {
  nuvra: Nuvra;
  phone: Phone;
  /** Stores a row for the account, past the app. */
  insert(table: 'contacts' | 'messages', row: Record<string, Value>): Promise<void>;
  /** A message between the account and a peer; the time is in seconds. */
  message(id: string, peer: string, more?: Record<string, Value>): Promise<void>;
  /** The first column of all answers. */
  values(query: string): Promise<Value[]>;
}

/** The app on its real database, with an account but without a server: for what a phone does by itself. */
export async function offlineAccount(options: Partial<PhoneOptions> = {}): Promise<OfflineAccount> {
  const app = await openApp(memoryPhone('alice', options));
  const { nuvra } = app;
  onTestFinished(app.close);
  nuvra._beginSignIn(OWN);
  await new Promise<void>((known) => nuvra.setState({ accountId: OWN }, known));

  const insert: OfflineAccount['insert'] = async (table, row) => {
    const columns = Object.entries({ account: OWN, ...row });
    const marks = columns.map(() => '?').join(', ');
    const names = columns.map(([name]) => name).join(', ');
    const values = columns.map(([, value]) => value);
    await app.nuvra.ExecuteQuery(`insert into ${table} (${names}) values (${marks})`, values);
  };
  return {
    nuvra,
    phone: app.run.phone,
    insert,
    message: (msg_id, from_uri, more = {}) =>
      insert('messages', { msg_id, from_uri, to_uri: OWN, content_type: 'text/plain', unix_timestamp: 1, ...more }),
    values: async (query) => rowsOf(await app.nuvra.ExecuteQuery(query)).map((row) => Object.values(row)[0]!),
  };
}

/** Another account takes the place of the present one. Answers its root. */
export async function takeOver(former: Nuvra, accountId: string, state: Partial<AppState> = {}): Promise<Nuvra> {
  const next = former._leaveAccount();
  next._beginSignIn(accountId);
  await changeState(next, { ...state, accountId });
  return next;
}
