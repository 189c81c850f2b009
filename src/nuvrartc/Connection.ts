import { phone } from '../platform/phone';
import { Account } from './Account';
import { AccountLine } from './AccountLine';
import { AddressBook } from './AddressBook';
import { Emitter } from './Emitter';
import { Errands } from './Errands';
import { type DeviceToken, Link, NoAnswer, type Server } from './Link';
import { address } from './shapes';
import type {
  AccountOptions,
  Account as AccountType,
  ConnectionEvents,
  ConnectionState,
  Connection as ConnectionType,
  Done,
} from './types';
import type { Arguments, Event, RequestKind, Results } from './wire';

const FIRST_RETRY_MS = 500;
const LONGEST_RETRY_MS = 30_000;

export interface ConnectionOptions {
  server: string;
  userAgent?: string;
}

export class Connection extends Emitter<ConnectionEvents> implements ConnectionType, Server {
  state: ConnectionState | null = null;
  readonly addressbook = new AddressBook(this);
  readonly _accounts = new Map<string, Account>();
  _unsentToken: DeviceToken | null = null;
  readonly #options: ConnectionOptions;
  /** By address; they outlive the account objects. */
  readonly #lines = new Map<string, AccountLine>();
  readonly #lookups = new Errands(this);
  /** Whose keys are asked for at present. */
  readonly #soughtKeys = new Set<string>();
  #link: Link | null = null;
  #retry: number | null = null;
  #retryMs = FIRST_RETRY_MS;

  constructor(options: ConnectionOptions) {
    super();
    this.#options = options;
    queueMicrotask(() => this.#connect()); // whoever made the connection listens by then
  }

  addAccount(options: AccountOptions, answer: (error: Error | null, account?: AccountType) => void): void {
    let id: string;
    try {
      id = address(options.account, 'account');
    } catch (error) {
      return answer(error as Error);
    }
    if (this._accounts.has(id)) return answer(new Error(`${id} is on this connection already`));

    this.addressbook._expect(id);
    const line = this.#lines.get(id) ?? new AccountLine(this);
    this.#lines.set(id, line);
    const account = new Account(id, { ...options, userAgent: this.#options.userAgent }, this, line);
    this._accounts.set(id, account);
    answer(null, account);
  }

  removeAccount(account: AccountType, done?: Done): void {
    const present = this._accounts.get(account.id);
    if (present === account) {
      this._accounts.delete(account.id);
      present._remove();
    }
    done?.(null);
  }

  lookupPublicKey(uri: string): void {
    if (this.#soughtKeys.has(uri)) return;
    this.#soughtKeys.add(uri);
    const tell = (publicKey: string | null): void => {
      this.#soughtKeys.delete(uri);
      this.emit('publicKey', { uri, publicKey });
    };
    this.#lookups.add(
      'connection-lookup-public-key',
      { address: uri },
      ({ public_key }) => tell(public_key),
      () => tell(null), // such an address has none
    );
  }

  ping(ms: number): Promise<void> {
    return new Promise((resolve, reject) => this._ask('connection-ping', {}, () => resolve(), reject, ms));
  }

  reconnect(): void {
    if (this.state !== 'disconnected') return;
    phone.timers.cancel(this.#retry);
    this.#retryMs = FIRST_RETRY_MS;
    this.#connect();
  }

  close(): void {
    if (this.state === 'closed') return;
    phone.timers.cancel(this.#retry);
    const link = this.#link;
    this.#leave('closed');
    link?.close();
    for (const account of this._accounts.values()) account._remove();
    this._accounts.clear();
  }

  _ask<Kind extends RequestKind>(
    kind: Kind,
    values: Arguments[Kind],
    answered: (results: Results[Kind]) => void,
    failed: (error: Error) => void,
    withinMs?: number,
  ): void {
    if (this.#link && this.state === 'ready') this.#link.ask(kind, values, answered, failed, withinMs);
    else queueMicrotask(() => failed(new NoAnswer('Not connected')));
  }

  #connect(): void {
    if (this.state === 'closed') return;
    const link = new Link({
      opened: () => this.#opened(),
      event: (event) => this.#received(event),
      lost: () => this.#lost(),
    });
    this.#link = link;
    this.#become('connecting');
    link.open(this.#options.server);
  }

  #opened(): void {
    this.#retryMs = FIRST_RETRY_MS;
    this.#become('ready');
    this.#lookups.open();
    for (const account of this._accounts.values()) account._connected();
  }

  #received(event: Event): void {
    this._accounts.get(event.data.account)?._received(event);
  }

  #lost(): void {
    this.#retry = phone.timers.after(this.#retryMs, () => this.#connect());
    this.#retryMs = Math.min(this.#retryMs * 2, LONGEST_RETRY_MS);
    this.#leave('disconnected');
  }

  /** Tells the new state first: whoever hears of a lost question afterwards finds the connection as it is. */
  #leave(state: 'disconnected' | 'closed'): void {
    this.#link = null;
    this.#become(state);
    this.#lookups.shut();
    this.addressbook._disconnected();
    for (const account of this._accounts.values()) account._disconnected();
    for (const line of this.#lines.values()) line.drop(new NoAnswer('Connection lost'));
  }

  #become(state: ConnectionState): void {
    const old = this.state;
    this.state = state;
    this.emit('stateChanged', old, state);
  }
}
