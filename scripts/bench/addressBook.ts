import { type LocalServer, startServer } from '../../server';
import { addressBookOperations } from '../../src/addressbook';
import { reconcilePass } from '../../src/addressbook/reconcilePass';
import { contactOperations } from '../../src/contacts';
import type { Nuvra } from '../../src/core/Nuvra';
import { createConnection } from '../../src/nuvrartc';
import type { Account, Connection } from '../../src/nuvrartc/types';
import type { BenchRow } from './BenchRow';
import { openHeadless } from './headless';

const ACCOUNT = 'alice@alpha.test';
const PASSWORD = 'Secret1x';

interface Holder {
  nuvra: Nuvra;
  close(): Promise<void>;
}

/** An account whose phone and server hold the same people. */
async function inStep(size: number): Promise<Holder> {
  const server = await serverWith(size);
  const nuvra = await openHeadless([...contactOperations, ...addressBookOperations]);
  const connection = createConnection({ server: server.wsServer });
  Object.assign(nuvra, { _onContactsReady: () => undefined, _isSignedIn: () => true });
  nuvra.setState({ accountId: ACCOUNT, addressBookServer: true, connection, contactsLoaded: true });
  await new Promise<void>((loaded) => {
    connection.addressbook.once('dataLoaded', loaded);
    void signIn(connection).then(() => nuvra.setState({ registrationState: 'registered' }));
  });
  nuvra._abFetchedAccount = ACCOUNT;
  await reconcilePass(nuvra, () => false); // takes everybody in
  await nuvra.loadNuvraContacts('bench', true);
  await reconcilePass(nuvra, () => false); // the repairs that happen once
  return {
    nuvra,
    async close() {
      connection.close();
      await server.stop();
    },
  };
}

async function serverWith(size: number): Promise<LocalServer> {
  const server = await startServer({ addressBook: true });
  const ids = Array.from({ length: size }, (_, at) => `id${at}`);
  const contacts = ids.map((id, at) => ({
    id,
    name: `Person ${at}`,
    uris: [{ uri: `person${at}@alpha.test`, id: `a${at}`, type: 'sip', default: true }],
  }));
  const groups = ['Friends', 'Work', 'Choir'].map((name, place) => ({
    id: name,
    name,
    contacts: ids.filter((_, at) => at % 4 === place),
  }));
  await server.controls.seedAccount({ address: ACCOUNT, password: PASSWORD, book: { contacts, groups } });
  return server;
}

const signIn = (connection: Connection): Promise<Account> =>
  new Promise((registered, failed) =>
    connection.addAccount({ account: ACCOUNT, password: PASSWORD, deviceName: 'bench' }, (error, account) => {
      if (!account) return failed(error);
      account.on('registrationStateChanged', (_old, state) => state === 'registered' && registered(account));
      account.register();
    }),
  );

async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** The longest time in which nothing else could run. */
async function longestHold(work: () => Promise<unknown>): Promise<number> {
  let longest = 0;
  let last = performance.now();
  let isOver = false;
  const look = (): void => {
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
    if (!isOver) setImmediate(look);
  };
  setImmediate(look);
  await work();
  isOver = true;
  return longest;
}

const measured =
  (measure: (nuvra: Nuvra) => Promise<number>) =>
  async (size: number): Promise<number> => {
    const { close, nuvra } = await inStep(size);
    await measure(nuvra); // warms up
    const figure = await measure(nuvra);
    await close();
    return figure;
  };

const editSomebody = async (nuvra: Nuvra): Promise<void> => {
  const contact = nuvra.lookupContact('person500@alpha.test')!;
  await nuvra.changeContact(contact.id, () => ({ organization: `Bakery ${Math.random()}` }), 'lookup');
  await nuvra._abReplicateToServer(contact);
};

export const addressBookRows: BenchRow[] = [
  {
    name: 'address book: a run that finds nothing new',
    measure: measured((nuvra) => time(() => reconcilePass(nuvra, () => false))),
  },
  {
    name: 'address book: an edit until the server has it',
    measure: measured(async (nuvra) => {
      const times = [];
      for (let round = 0; round < 20; round += 1) times.push(await time(() => editSomebody(nuvra)));
      return times.sort((one, other) => one - other)[10]!;
    }),
  },
  {
    name: 'address book: longest hold of the page in a run',
    // Whatever else the computer does only adds to it.
    measure: measured(async (nuvra) => {
      const holds = [];
      for (let round = 0; round < 8; round += 1) holds.push(await longestHold(() => reconcilePass(nuvra, () => false)));
      return Math.min(...holds);
    }),
  },
];
