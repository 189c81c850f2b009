import { contactOperations } from '../../src/contacts';
import type { Nuvra } from '../../src/core/Nuvra';
import { keyOperations } from '../../src/keys';
import { locationOperations } from '../../src/location';
import { messagingOperations } from '../../src/messaging';
import { Identity } from '../../src/nuvrartc';
import { Message } from '../../src/nuvrartc/Message';
import { phone, usePhone } from '../../src/platform/phone';
import { addressOf, keysOf } from '../../test/kit/people';
import type { BenchRow } from './BenchRow';
import { openHeadless } from './headless';

const ACCOUNT = addressOf('alice');
const BOB = addressOf('bob');
const SESSION = 'walk';
const TEXTS = 300;
const TIMES = 20;
const LOCATION = 'application/nuvra-location-sharing';
const POSITION = '{"latitude":52.37,"longitude":4.9,"accuracy":5}';

/** A chat of some texts, and then a long walk that the other side has shared. */
async function chatWith(positions: number, contacts = 1): Promise<Nuvra> {
  const nuvra = await openHeadless([
    ...contactOperations,
    ...keyOperations,
    ...messagingOperations,
    ...locationOperations,
  ]);
  // Opening a sealed position takes the same time wherever it belongs.
  usePhone({ ...phone, pgp: { ...phone.pgp, decrypt: async () => POSITION } });
  nuvra.setState({ accountId: ACCOUNT, keys: keysOf('alice'), appState: 'active' });
  const insert = `insert into messages (account, msg_id, from_uri, to_uri, direction, content_type, category, content,
    encrypted, received, timestamp, unix_timestamp, related_action, related_msg_id)`;
  const numbers = 'with recursive numbers (n) as (select 1 union all select n + 1 from numbers where n < ?1)';
  const when = (from: number): string =>
    `'"' || strftime('%Y-%m-%dT%H:%M:%fZ', ${from} + n, 'unixepoch') || '"', ${from} + n`;
  await nuvra.ExecuteQuery(
    `${numbers} ${insert} select ?2, 'text' || n, ?3, ?2, 'incoming', 'text/plain', 'text', 'hello', 0, 2,
      ${when(1_700_000_000)}, null, null from numbers`,
    [TEXTS, ACCOUNT, BOB],
  );
  await nuvra.ExecuteQuery(
    `${numbers} ${insert} select ?2, iif(n = 1, ?4, 'step' || n), ?3, ?2, 'incoming', '${LOCATION}',
      iif(n = 1, 'location', null), '${POSITION}', 2, 2, ${when(1_700_001_000)},
      iif(n = 1, 'location_start', 'location_update'), ?4 from numbers`,
    [positions, ACCOUNT, BOB, SESSION],
  );
  await nuvra.ExecuteQuery(
    `${numbers} insert into contacts (account, contact_id, uri, name, tags, timestamp)
      select ?2, 'id' || n, iif(n = 1, ?3, 'person' || n || '@alpha.test'), 'Person ' || n, 'messages', n from numbers`,
    [contacts, ACCOUNT, BOB],
  );
  await nuvra.loadNuvraContacts('bench');
  nuvra.setState({ selectedContact: nuvra.lookupContact(BOB) });
  return nuvra;
}

/** The others wait for the collector, or for what else the machine does. */
async function fastest(measure: () => Promise<number>): Promise<number> {
  let best = Infinity;
  for (let time = 0; time < TIMES; time += 1) best = Math.min(best, await measure());
  return best;
}

/** Answers how long it took until the messages showed. The track follows behind them. */
async function openOnce(nuvra: Nuvra, positions: number): Promise<number> {
  nuvra.setState({ locationData: {} });
  const start = performance.now();
  await nuvra.getMessages(BOB);
  const ms = performance.now() - start;
  while (nuvra.state.locationData[SESSION]?.length !== positions) await new Promise((given) => setTimeout(given, 1));
  return ms;
}

const position = (): Message =>
  new Message(
    {
      content_type: LOCATION,
      content: 'sealed',
      account: ACCOUNT,
      timestamp: new Date(),
      metadata: JSON.stringify({ action: 'location_update', sessionId: SESSION, version: '2.0' }),
    },
    new Identity(BOB),
  );

export const placeRows: BenchRow[] = [
  {
    name: 'open a chat with a long walk in it',
    async measure(positions) {
      const nuvra = await chatWith(positions);
      return fastest(() => openOnce(nuvra, positions));
    },
  },
  {
    name: 'take a position late in it, among as many contacts',
    async measure(size) {
      const nuvra = await chatWith(size, size);
      await openOnce(nuvra, size);
      const ms = await fastest(async () => {
        const start = performance.now();
        await nuvra.saveIncomingLocation(position());
        return performance.now() - start;
      });
      if (nuvra.state.locationData[SESSION]?.length !== size + TIMES) throw new Error('Positions are missing');
      return ms;
    },
  },
];
