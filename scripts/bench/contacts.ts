import type { BenchRow } from './BenchRow';
import { contactOperations } from '../../src/contacts';
import type { Nuvra } from '../../src/core/Nuvra';
import { openHeadless } from './headless';

const ACCOUNT = 'alice@alpha.test';
const KEY_LENGTH = 3000;

async function accountWith(contacts: number): Promise<Nuvra> {
  const nuvra = await openHeadless(contactOperations);
  nuvra.setState({ accountId: ACCOUNT });
  await nuvra._migrateVideoconferenceRooms(); // once for each account, at its first start
  await nuvra.ExecuteQuery(
    `with recursive people (n) as (select 1 union all select n + 1 from people where n < ?1)
      insert into contacts (account, contact_id, uri, uris, name, tags, public_key, timestamp)
      select ?2, 'id' || n, 'person' || n || '@alpha.test', 'person' || n || '@beta.test,+3120' || (1000000 + n),
        'Person ' || n, 'messages', printf('%.*c', ?3, 'k'), n from people`,
    [contacts, ACCOUNT, KEY_LENGTH],
  );
  return nuvra;
}

async function loaded(contacts: number): Promise<Nuvra> {
  const nuvra = await accountWith(contacts);
  await nuvra.loadNuvraContacts('bench');
  return nuvra;
}

async function time(work: () => unknown, times = 1): Promise<number> {
  const start = performance.now();
  for (let round = 0; round < times; round += 1) await work();
  return (performance.now() - start) / times;
}

export const contactRows: BenchRow[] = [
  {
    name: 'load all contacts',
    async measure(size) {
      const nuvra = await accountWith(size);
      return time(() => nuvra.loadNuvraContacts('bench'));
    },
  },
  {
    name: 'find a contact by a further address',
    async measure(size) {
      const nuvra = await loaded(size);
      return time(() => nuvra.lookupContact('0031201000500@alpha.test'), 10_000);
    },
  },
  {
    name: 'save a contact',
    async measure(size) {
      const nuvra = await loaded(size);
      const contact = nuvra.lookupContact('person500@alpha.test')!;
      return time(() => nuvra.saveNuvraContact(contact.uri, contact, 'lookup'), 100);
    },
  },
];
