import type { Device } from '../connections/Switchboard';
import type { Store } from '../store/Store';

export type PushKind = 'calls' | 'messages';

export interface Addressee {
  token: string;
  account: string;
  device_id: string;
  takes: PushKind | 'all';
}

/** Under which name the phones are known to whoever brings their pushes. */
export class PushTokens {
  constructor(private readonly store: Store) {}

  /** A phone has one owner at a time: whoever signed in there last. iOS has a token for calls and one for the rest. */
  set({ account, id }: Pick<Device, 'account' | 'id'>, text: string, platform: string): void {
    this.forget({ account, id });
    const [calls = '', messages = ''] = platform === 'ios' ? text.split('-') : [];
    const tokens = platform === 'ios' ? { calls, messages } : { all: text };
    for (const [takes, token] of Object.entries(tokens)) {
      if (token)
        this.store.run(
          'insert or replace into push_tokens (token, account, device_id, takes) values (?, ?, ?, ?)',
          token,
          account,
          id,
          takes,
        );
    }
  }

  forget({ account, id }: Pick<Device, 'account' | 'id'>): void {
    this.store.run('delete from push_tokens where account = ? and device_id = ?', account, id);
  }

  find(token: string): Addressee | null {
    return this.store.find<Addressee>('select * from push_tokens where token = ?', token);
  }

  of(account: string, kind: PushKind): Addressee[] {
    return this.store.list<Addressee>(
      `select * from push_tokens where account = ? and takes in (?, 'all')`,
      account,
      kind,
    );
  }
}
