import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Frame, type FrameLocator, type Page } from 'playwright';
import { type LocalServer, startServer } from '../../server';
import type { Phone } from '../../src/platform/phone';
import { isAtHome, signIn } from '../../test/browser/atThePhone';
import { addressOf, keysOf, type Name, PASSWORD } from '../../test/kit/people';
import { deploymentFor, servesDeployment } from '../deployment';
import { findBrowser } from '../findBrowser';
import { type ServedBuild, serveBuild } from '../serveBuild';
import type { BenchRow } from './BenchRow';

const people = ['alice', 'bob'] as const;

/** Of one call, in milliseconds since 1970. */
interface Moments {
  started: number;
  accepted: number;
  /** What the row waits for. */
  noticed: number;
}

/** Makes an account of the size that is measured, past the app. */
type Fill = (app: Frame, account: string, size: number) => Promise<void>;

export interface PhoneInTab {
  page: Page;
  app: FrameLocator;
  /** The app's window. */
  frame: Frame;
}

/** Two people with accounts of one size, who call each other in a real browser. */
class Couple {
  private constructor(
    private readonly server: LocalServer,
    private readonly build: ServedBuild,
    private readonly browser: BrowserContext,
    private readonly folder: string,
    private readonly phones: Record<(typeof people)[number], PhoneInTab>,
  ) {}

  static async meet(size: number, fill: Fill): Promise<Couple> {
    const server = await startServer({ addressBook: false });
    for (const name of people) await server.controls.seedAccount({ address: addressOf(name), ...secretsOf(name) });
    const build = await serveBuild([servesDeployment(deploymentFor(server))]);
    const folder = await mkdtemp(join(tmpdir(), 'nuvra-calls-'));
    const browser = await openBrowser(folder);
    const alice = await openPhone(browser, build.port, 'alice', (app) => fill(app, addressOf('alice'), size));
    const bob = await openPhone(browser, build.port, 'bob', (app) => fill(app, addressOf('bob'), size));
    return new Couple(server, build, browser, folder, { alice, bob });
  }

  /** Bob accepts as soon as it rings. `notice` runs in both apps, and the later one counts. */
  async call(notice: () => Promise<number>): Promise<Moments> {
    const { alice, bob } = this.phones;
    const accepted = bob.page.evaluate(acceptNextCall);
    const noticed = Promise.all([alice, bob].map(({ frame }) => frame.evaluate(notice)));
    await alice.app.getByRole('searchbox').fill(addressOf('bob'));
    await alice.app.getByRole('button', { name: 'Audio call', exact: true }).click();
    const started = await alice.app.getByRole('button', { name: 'Start now' }).evaluate((button: HTMLElement) => {
      button.click();
      return Date.now();
    });
    const moments = { started, accepted: await accepted, noticed: Math.max(...(await noticed)) };
    await alice.app.getByRole('button', { name: 'Hangup' }).click();
    for (const [name, { app }] of Object.entries(this.phones)) await isAtHome(app, name);
    return moments;
  }

  async part(): Promise<void> {
    await this.browser.close();
    await this.build.close();
    await this.server.stop();
    await rm(this.folder, { recursive: true, force: true });
  }
}

export function secretsOf(name: Name): { password: string; publicKey: string; escrowedKey: string } {
  const { escrow, public: publicKey } = keysOf(name);
  return { password: PASSWORD, publicKey, escrowedKey: escrow };
}

export async function openBrowser(folder: string, picturesASecond = 20): Promise<BrowserContext> {
  const tone = join(folder, 'tone.wav');
  await writeFile(tone, steadyTone());
  const browser = await chromium.launchPersistentContext(join(folder, 'profile'), {
    executablePath: findBrowser(),
    args: [
      `--use-fake-device-for-media-stream=fps=${picturesASecond}`,
      // The browser's own test sound is a beep a second.
      `--use-file-for-fake-audio-capture=${tone}`,
      '--use-fake-ui-for-media-stream',
      '--autoplay-policy=no-user-gesture-required',
      '--disable-features=WebRtcHideLocalIpsWithMdns',
    ],
  });
  await browser.addInitScript(noteConnections);
  return browser;
}

/** Signed in, with the account of the size that is measured. */
export async function openPhone(
  browser: BrowserContext,
  port: number,
  name: string,
  fill?: (app: Frame) => Promise<void>,
): Promise<PhoneInTab> {
  const page = await browser.newPage();
  await page.setViewportSize({ width: 390, height: 844 });
  await page.goto(`http://127.0.0.1:${port}/?phone=${name}&os=${name === 'bob' ? 'ios' : 'android'}`);
  await appOf(page);
  await page.evaluate(() => {
    const { setDoNotDisturb, setPermission } = window.phone.controls;
    setPermission('contacts', 'blocked');
    for (const one of [
      'bluetooth',
      'camera',
      'display-over-apps',
      'microphone',
      'notifications',
      'phone-numbers',
    ] as const)
      setPermission(one, 'granted');
    setDoNotDisturb({ isAppTrusted: true });
  });
  const app = page.frameLocator('iframe[title="Nuvra"]');
  await signIn(app, name, PASSWORD);
  await isAtHome(app, name);
  if (fill) {
    await fill(await appOf(page));
    await page.reload();
    await isAtHome(app, name);
  }
  return { page, app, frame: await appOf(page) };
}

async function appOf(page: Page): Promise<Frame> {
  await page.waitForFunction(() => window.phone?.controls.view().appState === 'active');
  return page.frames().find((frame) => frame.url().includes('/app.html'))!;
}

/** As if they had come one a minute. Half of them belong to one long conversation. */
const fillMessages: Fill = async (app, account, messages) =>
  app.evaluate(
    async ({ account, messages }) => {
      const db = await (window.facilities as Phone).databases.open('nuvra.db');
      await db.executeSql(
        `with recursive numbers (n) as (select 1 union all select n + 1 from numbers where n < ?1)
          insert into messages (account, msg_id, from_uri, to_uri, direction, content_type, category, content, received,
            timestamp, unix_timestamp, has_link)
          select ?2, 'stored' || n, 'person' || iif(n % 2, 0, n % 50) || '@alpha.test', ?2, 'incoming', 'text/plain',
            'text', 'This is what number ' || n || ' says.', 2,
            '"' || strftime('%Y-%m-%dT%H:%M:%fZ', 1700000000 + n * 60, 'unixepoch') || '"', 1700000000 + n * 60, 0
          from numbers`,
        [messages, account],
      );
      await db.close();
    },
    { account, messages },
  );

/** Both want calls with each other sealed, and have each other's key. */
const fillContacts: Fill = async (app, account, contacts) => {
  const peer: Name = account === addressOf('alice') ? 'bob' : 'alice';
  await app.evaluate(
    async ({ account, contacts, key, peer }) => {
      const db = await (window.facilities as Phone).databases.open('nuvra.db');
      await db.executeSql(
        `with recursive numbers (n) as (select 1 union all select n + 1 from numbers where n < ?1)
          insert into contacts (account, contact_id, uri, name, timestamp)
          select ?2, 'stored' || n, 'person' || n || '@alpha.test', 'Person ' || n, 1700000000 + n from numbers`,
        [contacts, account],
      );
      await db.executeSql('delete from contacts where account = ? and uri = ?', [account, peer]);
      await db.executeSql(
        `insert into contacts (account, contact_id, uri, name, timestamp, public_key, local_properties)
          values (?, 'peer', ?, 'Peer', 1800000000, ?, '{"encryptionMode":"zrtp_optional"}')`,
        [account, peer, key],
      );
      await db.close();
    },
    { account, contacts, key: keysOf(peer).public, peer: addressOf(peer) },
  );
};

export type Watched = typeof globalThis & { connections: RTCPeerConnection[] };

/** Runs in every window of the page. */
function noteConnections(): void {
  const here = globalThis as Watched;
  here.connections = [];
  here.RTCPeerConnection = class extends RTCPeerConnection {
    constructor(configuration?: RTCConfiguration) {
      super(configuration);
      here.connections.push(this);
    }
  };
}

/** Runs in the app's window: resolves with the moment at which sound arrives. */
async function hearNextCall(): Promise<number> {
  const { connections } = globalThis as Watched;
  connections.length = 0;
  for (;;) {
    for (const connection of connections)
      for (const [, entry] of (await connection.getStats()) as unknown as Map<string, { totalAudioEnergy?: number }>)
        if ((entry as { type?: string }).type === 'inbound-rtp' && (entry.totalAudioEnergy ?? 0) > 0) return Date.now();
    await new Promise((again) => setTimeout(again, 5));
  }
}

/** Runs in the app's window: resolves with the moment at which the lock is lit. */
async function seeNextLock(): Promise<number> {
  while (!document.querySelector('[aria-label^="🔒"]')) await new Promise((again) => setTimeout(again, 5));
  return Date.now();
}

/** Runs in the phone's window: resolves with the moment at which the call was accepted. */
const acceptNextCall = (): Promise<number> =>
  new Promise((accepted) => {
    const { answerCall, view, watch } = window.phone.controls;
    const stop = watch(() => {
      const card = view().calls.find(({ state }) => state === 'ringing');
      if (!card) return;
      stop();
      accepted(Date.now());
      answerCall(card.uuid);
    });
  });

/** One second of 440 Hz as a WAV file, which the browser repeats. */
function steadyTone(): Buffer {
  const rate = 48_000;
  const samples = Int16Array.from({ length: rate }, (_, at) => 8000 * Math.sin((2 * Math.PI * 440 * at) / rate));
  const header = Buffer.alloc(44);
  header.write('RIFF', 0);
  header.writeUInt32LE(36 + samples.byteLength, 4);
  header.write('WAVEfmt ', 8);
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(1, 20); // plain samples
  header.writeUInt16LE(1, 22); // one channel
  header.writeUInt32LE(rate, 24);
  header.writeUInt32LE(2 * rate, 28);
  header.writeUInt16LE(2, 32);
  header.writeUInt16LE(16, 34);
  header.write('data', 36);
  header.writeUInt32LE(samples.byteLength, 40);
  return Buffer.concat([header, Buffer.from(samples.buffer)]);
}

const couples = new Map<string, Promise<Couple>>();
async function callWith(size: number, fill = fillMessages, notice = hearNextCall): Promise<Moments> {
  const name = `${size} ${fill === fillMessages ? 'messages' : 'contacts'}`;
  if (!couples.has(name)) couples.set(name, Couple.meet(size, fill));
  return (await couples.get(name)!).call(notice);
}

export const callRows: BenchRow[] = [
  {
    name: 'a call: from "Start now" to sound on both sides',
    measure: async (messages) => {
      const { noticed, started } = await callWith(messages);
      return noticed - started;
    },
  },
  {
    name: 'from accepting it to sound on both sides',
    measure: async (messages) => {
      const { accepted, noticed } = await callWith(messages);
      return noticed - accepted;
    },
  },
];

export const sealedCallRows: BenchRow[] = [
  {
    name: 'a call: from accepting it to the lit lock',
    measure: async (contacts) => {
      const { accepted, noticed } = await callWith(contacts, fillContacts, seeNextLock);
      return noticed - accepted;
    },
  },
];

export async function endCalls(): Promise<void> {
  for (const couple of couples.values()) await (await couple).part();
}
