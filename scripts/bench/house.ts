import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { chromium, type Frame, type Page } from 'playwright';
import { startServer } from '../../server';
import { createConnection } from '../../src/nuvrartc';
import type { Account } from '../../src/nuvrartc/types';
import type { Phone } from '../../src/platform/phone';
import { usePhone } from '../../src/platform/phone';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { deploymentFor, servesDeployment } from '../deployment';
import { findBrowser } from '../findBrowser';
import { type ServedBuild, serveBuild } from '../serveBuild';

const NOWHERE = { url: 'http://127.0.0.1:9', wsServer: 'ws://127.0.0.1:9/ws' };
const MESSAGES = 5000;

type Print = (name: string, figure: string) => void;

/** What everything else stands on: the build, the phone's database in a real browser, and the server. */
export async function measureHouse(print: Print): Promise<void> {
  const page = await serveBuild([servesDeployment(deploymentFor(NOWHERE))]);
  try {
    await measureBuild(page, print);
    await measureFirstStart(page, print);
    await measureDatabase(page, print);
  } finally {
    await page.close();
  }
  print('messages through the server, two clients', `${await messagesPerSecond()}/s`);
}

const kilobytes = (sizes: number[]): string => `${Math.round(sizes.reduce((sum, size) => sum + size, 0) / 1000)} kB`;

async function measureBuild({ folder }: ServedBuild, print: Print): Promise<void> {
  const files = (await readdir(folder, { recursive: true })).filter((name) => /^\.(js|css|wasm)$/.test(extname(name)));
  const contents = await Promise.all(files.map((name) => readFile(join(folder, name))));
  print('production build', kilobytes(contents.map((content) => content.length)));
  print('production build, compressed', kilobytes(contents.map((content) => gzipSync(content).length)));
}

async function inNewBrowser(use: (tab: Page) => Promise<void>): Promise<void> {
  const profile = await mkdtemp(join(tmpdir(), 'nuvra-bench-'));
  const browser = await chromium.launchPersistentContext(profile, { executablePath: findBrowser() });
  try {
    await use(browser.pages()[0]!);
  } finally {
    await browser.close();
    await rm(profile, { recursive: true, force: true });
  }
}

/** What somebody waits for who opens Nuvra for the first time, and what they load. */
const measureFirstStart = ({ port }: ServedBuild, print: Print): Promise<void> =>
  inNewBrowser(async (tab) => {
    const loaded: Promise<number>[] = [];
    tab.on('requestfinished', (request) => loaded.push(request.sizes().then((sizes) => sizes.responseBodySize)));
    const began = performance.now();
    await tab.goto(`http://127.0.0.1:${port}/?phone=new`, { waitUntil: 'commit' });
    await tab.frameLocator('iframe').getByLabel('SIP address').waitFor();
    print('first start until the form', `${Math.round(performance.now() - began)} ms`);
    const [paint] = await tab.evaluate(() => performance.getEntriesByName('first-contentful-paint'));
    print('first start until the logo', `${Math.round(paint!.startTime)} ms`);
    print('first start, loaded', kilobytes(await Promise.all(loaded)));
  });

const measureDatabase = ({ port }: ServedBuild, print: Print): Promise<void> =>
  inNewBrowser(async (tab) => {
    await tab.goto(`http://127.0.0.1:${port}/?phone=bench`);
    await tab.waitForFunction(() => window.phone?.controls.view().appState === 'active');
    const app = tab.frames().find((frame) => frame.url().includes('/app.html'))!;
    print('statements one by one, in the browser', `${await statementsPerSecond(app, 2000, false)}/s`);
    print('statements in one batch, in the browser', `${await statementsPerSecond(app, 50_000, true)}/s`);
  });

async function statementsPerSecond(app: Frame, count: number, inOneBatch: boolean): Promise<number> {
  const facilities = await app.evaluateHandle(() => window.facilities!);
  return facilities.evaluate(
    async (phone: Phone, given) => {
      const db = await phone.databases.open('bench.db');
      const run = (statements: string[]): Promise<void> =>
        new Promise((done, failed) =>
          db.transaction((tx) => statements.forEach((text) => tx.executeSql(text)), failed, done),
        );
      await run(['create table if not exists numbers (number integer)']);
      const insert = 'insert into numbers values (1)';
      const began = performance.now();
      if (given.inOneBatch) await run(Array.from({ length: given.count }, () => insert));
      else for (let index = 0; index < given.count; index += 1) await db.executeSql(insert);
      return Math.round(given.count / ((performance.now() - began) / 1000));
    },
    { count, inOneBatch },
  );
}

async function messagesPerSecond(): Promise<number> {
  usePhone(startRun(memoryPhone('bench')).phone);
  const people = ['alice@alpha.test', 'bob@alpha.test'] as const;
  const server = await startServer({ accounts: Object.fromEntries(people.map((address) => [address, 'Secret1x'])) });
  const connection = createConnection({ server: server.wsServer });
  const [alice, bob] = await Promise.all(people.map((account) => signIn(connection, account)));
  const began = performance.now();
  await new Promise<void>((allCame) => {
    let came = 0;
    bob!.on('incomingMessage', () => {
      came += 1;
      if (came === MESSAGES) allCame();
    });
    for (let index = 0; index < MESSAGES; index += 1) alice!.sendMessage(people[1], 'hello '.repeat(20), 'text/plain');
  });
  const seconds = (performance.now() - began) / 1000;
  connection.close();
  await server.stop();
  return Math.round(MESSAGES / seconds);
}

function signIn(connection: ReturnType<typeof createConnection>, account: string): Promise<Account> {
  return new Promise((registered, failed) =>
    connection.addAccount({ account, password: 'Secret1x', deviceId: account, deviceName: account }, (error, added) => {
      if (!added) return failed(error);
      added.on('registrationStateChanged', (_old, state) => state === 'registered' && registered(added));
      added.register();
    }),
  );
}
