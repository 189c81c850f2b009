import { randomUUID } from 'node:crypto';
import type { Requests } from '../connections/requests';
import type { Post } from '../messages/Post';
import type { Store } from '../store/Store';

interface Escrowed {
  data: string;
  etag: string;
}

/** One object for each account: its private key, encrypted by the app. The etag rules are those of HTTP. */
export class Escrow {
  constructor(
    private readonly store: Store,
    private readonly post: Post,
  ) {}

  readonly requests: Pick<Requests, 'account-fetch-private-key' | 'account-store-private-key'> = {
    'account-fetch-private-key': ({ account, etag }) => {
      const held = this.find(account);
      if (!held) return { code: 404, reason: 'Not Found' };
      if (held.etag === etag) return { code: 304, etag };
      return { code: 200, ...held };
    },

    'account-store-private-key': ({ account, data, device_id, if_match, if_none_match }, _device, afterwards) => {
      const held = this.find(account);
      if ((if_none_match && held) || (if_match !== undefined && if_match !== held?.etag)) {
        return { code: 412, etag: held?.etag, reason: 'Precondition Failed' };
      }
      const etag = this.put(account, data);
      afterwards(() => this.announce(account, device_id, etag));
      return { code: held ? 200 : 201, etag };
    },
  };

  put(account: string, data: string): string {
    const etag = randomUUID();
    this.store.run('insert or replace into escrow (account, data, etag) values (?, ?, ?)', account, data, etag);
    return etag;
  }

  delete(account: string): void {
    this.store.run('delete from escrow where account = ?', account);
  }

  private find(account: string): Escrowed | null {
    return this.store.find<Escrowed>('select data, etag from escrow where account = ?', account);
  }

  /** Live only: a device that comes back fetches the key anyway. */
  private announce(account: string, device_id: string, etag: string): void {
    this.post.bring({
      message_id: randomUUID(),
      content_type: 'application/nuvra-storage-changed',
      content: JSON.stringify({ namespace: 'keys', id: 'pgp-private', op: 'put', device_id, etag }),
      sender: { uri: account, display_name: '' },
      receiver: account,
      timestamp: new Date().toISOString(),
      type: 'normal',
      disposition_notification: [],
    });
  }
}
