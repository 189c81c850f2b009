import { passwordHash } from '../../src/nuvrartc/wire';
import type { Pstn } from '../controls/ServerControls';
import type { Store } from '../store/Store';
import { md5 } from './digest';

export interface Account {
  address: string;
  password_hash: string;
  display_name: string;
  email: string;
  caller_id: string;
  public_key: string | null;
  delete_request: string | null;
}

const usualPstn: Pstn = { enabled: true, prepaid: false, balance: null, currency: null, today: null };

type Changeable = Omit<Account, 'address' | 'password_hash'>;

export class Accounts {
  constructor(
    private readonly store: Store,
    readonly domains: readonly string[],
  ) {}

  find(address: string): Account | null {
    return this.store.find<Account>('select * from accounts where address = ?', address);
  }

  hasDomain(address: string): boolean {
    return this.domains.includes(address.slice(address.indexOf('@') + 1));
  }

  /** False when the address is taken. */
  create(address: string, password: string): boolean {
    const added = this.store.run(
      'insert into accounts (address, password_hash) values (?, ?) on conflict do nothing',
      address,
      passwordHash(md5, address, password),
    );
    return added === 1;
  }

  setPassword(address: string, password: string): void {
    this.store.run(
      'update accounts set password_hash = ? where address = ?',
      passwordHash(md5, address, password),
      address,
    );
  }

  pstnOf(address: string): Pstn {
    const own = this.store.find<{ settings: string }>('select settings from pstn where account = ?', address);
    return { ...usualPstn, ...(own && (JSON.parse(own.settings) as Partial<Pstn>)) };
  }

  setPstn(address: string, change: Partial<Pstn>): void {
    this.store.run(
      'insert or replace into pstn (account, settings) values (?, ?)',
      address,
      JSON.stringify({ ...this.pstnOf(address), ...change }),
    );
  }

  change<Field extends keyof Changeable>(address: string, field: Field, value: Changeable[Field]): void {
    this.store.run(`update accounts set ${field} = ? where address = ?`, value, address);
  }
}
