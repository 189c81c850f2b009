import { availableParallelism } from 'node:os';
import { type AskPgp, pgpWith } from '../../phone/run/pgp';
import type { RunSql } from '../../phone/storage/sqliteEngine';
import { contactOperations } from '../../src/contacts';
import type { Nuvra } from '../../src/core/Nuvra';
import type { Groups } from '../../src/foundation/assemble';
import { chunkArray } from '../../src/foundation/chunkArray';
import { keyOperations } from '../../src/keys';
import { locationOperations } from '../../src/location';
import { messagingOperations } from '../../src/messaging';
import { Identity } from '../../src/nuvrartc';
import type { JournalEntry } from '../../src/nuvrartc/types';
import { phone, usePhone } from '../../src/platform/phone';
import { syncOperations } from '../../src/sync';
import { journalPages } from '../../src/sync/journalPages';
import { addressOf, keysOf } from '../../test/kit/people';
import type { BenchRow } from './BenchRow';
import { openHeadless } from './headless';
import { inWorkers } from './workers';

const ACCOUNT = addressOf('alice');
const PEERS = 50;
const PLAIN_ENTRIES = 2000;
/** Opening takes as long as in a browser: there is no quick way to it. */
const SEALED_ENTRIES = 100;
const PAGE_ENTRIES = 500;
const OPENED_TIMES = 20;

const sql = inWorkers('./scripts/bench/sqlWorker.ts', 1);
const pgp = inWorkers('./scripts/bench/pgpWorker.ts', Math.max(2, availableParallelism() - 1)) as AskPgp;
let databases = 0;

/** Half of the messages belong to one long conversation. */
export async function accountWith(messages: number, more: Groups = []): Promise<Nuvra> {
  databases += 1;
  const own = databases;
  const run: RunSql = (name, statements) => sql(`${own} ${name}`, statements) as ReturnType<RunSql>;
  const nuvra = await openHeadless(
    [...contactOperations, ...keyOperations, ...locationOperations, ...messagingOperations, ...syncOperations, ...more],
    run,
  );
  usePhone({ ...phone, pgp: pgpWith(pgp, phone.files) });
  nuvra.setState({ accountId: ACCOUNT, keys: keysOf('alice') });
  await nuvra.ExecuteQuery(
    `with recursive numbers (n) as (select 1 union all select n + 1 from numbers where n < ?1)
      insert into messages (account, msg_id, from_uri, to_uri, direction, content_type, category, content, received,
        timestamp, unix_timestamp, has_link)
      select ?2, 'stored' || n, 'person' || iif(n % 2, 0, n % ?3) || '@alpha.test', ?2, 'incoming', 'text/plain', 'text',
        'This is what number ' || n || ' says, and it is as long as such texts are.', 2,
        '"' || strftime('%Y-%m-%dT%H:%M:%fZ', 1700000000 + n * 60, 'unixepoch') || '"', 1700000000 + n * 60, 0
      from numbers`,
    [messages, ACCOUNT, PEERS],
  );
  await nuvra.loadNuvraContacts('bench');
  return nuvra;
}

function entryOf(content: string, number: number): JournalEntry {
  const timestamp = new Date(Date.UTC(2026, 0, 1) + number * 1000);
  return {
    id: `new${number}`,
    contentType: 'text/plain',
    content,
    sender: new Identity(`person${number % PEERS}@alpha.test`, `Person ${number % PEERS}`),
    receiver: ACCOUNT,
    timestamp,
    time: timestamp.toISOString(),
    state: null,
    dispositionNotification: ['positive-delivery', 'display'],
    metadata: null,
    metadataString: null,
  };
}

/** Catches up with what came during some days away. Answers how long it took, and the longest time nobody was answered. */
async function catchUp(stored: number, contents: string[]): Promise<{ perSecond: number; longest: number }> {
  const nuvra = await accountWith(stored);
  for (const page of chunkArray(contents.map(entryOf), PAGE_ENTRIES)) await journalPages.store(ACCOUNT, page);
  let longest = 0;
  let last = performance.now();
  const probe = setInterval(() => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  }, 1);
  const start = performance.now();
  nuvra._beginSync(false);
  const sync = nuvra._journalSync!;
  sync.stopWaiting(); // all pages are here
  await nuvra._syncConversations(sync);
  const ms = performance.now() - start;
  clearInterval(probe);
  const readable = await nuvra.ExecuteQuery('select count(*) as count from messages where content = ?', [TEXT]);
  if (readable.rows.item(0)['count'] !== contents.length) throw new Error('Messages are missing, or stay closed');
  return { perSecond: (contents.length * 1000) / ms, longest };
}

const TEXT = 'This came while the phone was off, and is as long as such texts are.';
const times = (count: number, text: string): string[] => Array.from({ length: count }, () => text);

export const conversationRows: BenchRow[] = [
  {
    name: 'open a chat: its newest page',
    async measure(size) {
      const nuvra = await accountWith(size);
      const contact = nuvra.newContact('person0@alpha.test')!;
      nuvra.setState({ selectedContact: contact });
      const start = performance.now();
      for (let time = 0; time < OPENED_TIMES; time += 1) await nuvra.getMessages(contact);
      if (nuvra.state.contactMessages.length !== 100) throw new Error('The page is not full');
      return (performance.now() - start) / OPENED_TIMES;
    },
  },
  {
    name: 'journal entries applied a second, plain',
    unit: '/s',
    measure: async (size) => (await catchUp(size, times(PLAIN_ENTRIES, TEXT))).perSecond,
  },
  {
    name: 'journal entries applied a second, sealed',
    unit: '/s',
    async measure(size) {
      const sealed = await pgp('encrypt', TEXT, keysOf('alice').public);
      return (await catchUp(size, times(SEALED_ENTRIES, sealed))).perSecond;
    },
  },
  {
    name: 'longest time nobody was answered meanwhile',
    measure: async (size) => (await catchUp(size, times(PLAIN_ENTRIES, TEXT))).longest,
  },
];
