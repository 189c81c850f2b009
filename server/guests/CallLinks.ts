import { randomUUID } from 'node:crypto';
import type { WireCallLink } from '../../src/nuvrartc/wire';
import { Refused, type Requests } from '../connections/requests';
import type { Store } from '../store/Store';

/** Nobody has an address there: what stands before it is the token of a link. */
const ANONYMOUS_DOMAIN = 'anonymous.invalid';

interface Row extends Omit<WireCallLink, 'expired'> {
  account: string;
  created: number;
}

/** Addresses by which somebody can call an account for a limited time, without learning which. */
export class CallLinks {
  constructor(private readonly store: Store) {}

  readonly requests: Pick<Requests, 'account-call-links'> = {
    'account-call-links': ({ operation, id = '', name, expires }, { account }) => {
      const link = this.changed(operation, account, id, name?.trim().slice(0, 100), expires);
      const links = this.store.list<Row>('select * from call_links where account = ? order by created desc', account);
      return { links: links.map(asSent), ...(link ? { link: asSent(link) } : {}) };
    },
  };

  static isLink = (address: string): boolean => address.endsWith(`@${ANONYMOUS_DOMAIN}`);

  /** Null for an unknown, removed or expired one. */
  find(address: string): Row | null {
    const [token = ''] = address.split('@');
    const link = this.store.find<Row>('select * from call_links where token = ?', token);
    return link && link.expires > Date.now() ? link : null;
  }

  count({ id }: Row): void {
    this.store.run('update call_links set calls = calls + 1, last_call = ? where id = ?', Date.now(), id);
  }

  private changed(operation: string, account: string, id: string, name = '', expires = 0): Row | null {
    if (operation === 'list') return null;
    if (operation === 'create') {
      if (!name) throw new Refused('400 A link needs a name');
      id = randomUUID();
      this.store.run(
        'insert into call_links (id, account, name, token, created, expires) values (?, ?, ?, ?, ?, ?)',
        id,
        account,
        name,
        randomUUID(),
        Date.now(),
        expires,
      );
    }
    const link = this.store.find<Row>('select * from call_links where id = ? and account = ?', id, account);
    if (!link) throw new Refused('404 No such link');
    if (operation === 'remove') {
      this.store.run('delete from call_links where id = ?', id);
      return null;
    }
    const changed = { ...link, name: name || link.name, expires: expires || link.expires };
    this.store.run('update call_links set name = ?, expires = ? where id = ?', changed.name, changed.expires, id);
    return changed;
  }
}

const asSent = ({ id, name, token, expires, calls, last_call }: Row): WireCallLink => ({
  id,
  name,
  token,
  expires,
  expired: expires <= Date.now(),
  calls,
  last_call,
});
