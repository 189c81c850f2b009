// The local server and the page with the phones, in one process. With "live", the page follows every edit.
import { randomBytes } from 'node:crypto';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createServer, type Plugin } from 'vite';
import { startServer, SUPPORT_ADDRESS } from '../server';
import { deploymentFor, servesDeployment, servesGuests } from './deployment';
import { servesHelper } from './helper';
import { serveBuild } from './serveBuild';
import { giveKeys } from './supportKeys';

const PAGE_PORT = Number(process.env['PORT'] ?? 5180);
const SERVER_PORT = Number(process.env['SERVER_PORT'] ?? 9999);
const folder = join(process.cwd(), '.local');

const people = [...['alice', 'bob'].map((name) => `${name}@alpha.test`), SUPPORT_ADDRESS];

/** The server knows only hashes, so the first start keeps the passwords that it made in a file that Git ignores. */
async function loadPasswords(): Promise<{ accounts: Record<string, string>; isSupportNew: boolean }> {
  const file = join(folder, 'accounts.json');
  const stored = await readFile(file, 'utf8').then(
    (text) => JSON.parse(text) as Record<string, string>,
    () => null,
  );
  const accounts = Object.fromEntries(people.map((address) => [address, stored?.[address] ?? makePassword()]));
  const isSupportNew = !stored?.[SUPPORT_ADDRESS];
  if (isSupportNew) {
    await mkdir(folder, { recursive: true });
    await writeFile(file, `${JSON.stringify(accounts, null, 2)}\n`, { mode: 0o600 });
  }
  return { accounts, isSupportNew };
}
/** Upper and lower case and a digit, as the server asks of everybody. */
const makePassword = (): string => `${randomBytes(5).toString('hex')}Aa1`;

function giveUp(why: string): never {
  console.error(why);
  process.exit(1);
}
const isPortTaken = (error: Error): boolean => /EADDRINUSE|in use/.test(`${error.message}`);
const portIsTaken = (port: number, setting: string): string =>
  `Port ${port} is in use. Close what uses it, or set ${setting} to another one.`;

async function serveLivePage(plugins: Plugin[]): Promise<{ close(): Promise<void> }> {
  const page = await createServer({
    server: { host: '127.0.0.1', port: PAGE_PORT, strictPort: true },
    plugins,
    logLevel: 'warn',
  });
  return page.listen();
}

async function start(): Promise<void> {
  const { accounts, isSupportNew } = await loadPasswords();
  const publicUrl = `http://127.0.0.1:${PAGE_PORT}`;
  const server = await startServer({
    port: SERVER_PORT,
    folder: join(folder, 'server'),
    accounts,
    publicUrl,
  }).catch((error: Error) =>
    giveUp(isPortTaken(error) ? portIsTaken(SERVER_PORT, 'SERVER_PORT') : `The server did not start: ${error.message}`),
  );
  if (isSupportNew) await giveKeys(server, SUPPORT_ADDRESS, accounts[SUPPORT_ADDRESS]!);
  const tiles = {
    url: 'https://tile.openstreetmap.org',
    userAgent: 'Tesmo Mobile (a local phone in the browser)',
    folder: join(folder, 'tiles'),
  };
  const plugins = [servesDeployment(deploymentFor(server)), servesGuests, servesHelper(server.url, tiles)];
  const page = await (process.argv[2] === 'live' ? serveLivePage(plugins) : serveBuild(plugins, PAGE_PORT)).catch(
    (error: Error) => giveUp(isPortTaken(error) ? portIsTaken(PAGE_PORT, 'PORT') : error.message),
  );

  console.log('\nNuvra runs. Open a phone in each of two windows:\n');
  for (const [address, password] of Object.entries(accounts)) {
    const phone = `http://127.0.0.1:${PAGE_PORT}/?phone=${address.split('@')[0]}`;
    console.log(`  ${phone.padEnd(42)} sign in as ${address}, password ${password}`);
  }
  console.log('\nCtrl-C ends it. What the phones and the server stored stays.\n');

  for (const signal of ['SIGINT', 'SIGTERM'] as const) {
    process.once(signal, () => {
      void Promise.allSettled([page.close(), server.stop()]).then(() => process.exit(0));
    });
  }
}

await start();
