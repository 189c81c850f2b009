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
  heard: number;
}

interface PhoneInTab {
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

  static async meet(messages: number): Promise<Couple> {
    const server = await startServer({ addressBook: false });
    for (const name of people) await server.controls.seedAccount({ address: addressOf(name), ...secretsOf(name) });
    const build = await serveBuild([servesDeployment(deploymentFor(server))]);
    const folder = await mkdtemp(join(tmpdir(), 'nuvra-calls-'));
    const browser = await openBrowser(folder);
    const alice = await openPhone(browser, build.port, 'alice', messages);
    const bob = await openPhone(browser, build.port, 'bob', messages);
    return new Couple(server, build, browser, folder, { alice, bob });
  }

  /** Bob accepts as soon as it rings. The call is heard once both hear the other. */
  async call(): Promise<Moments> {
    const { alice, bob } = this.phones;
    const accepted = bob.page.evaluate(acceptNextCall);
    const heard = Promise.all([alice, bob].map(({ frame }) => frame.evaluate(hearNextCall)));
    await alice.app.getByRole('searchbox').fill(addressOf('bob'));
    await alice.app.getByRole('button', { name: 'Audio call', exact: true }).click();
    const started = await alice.app.getByRole('button', { name: 'Start now' }).evaluate((button: HTMLElement) => {
      button.click();
      return Date.now();
    });
    const moments = { started, accepted: await accepted, heard: Math.max(...(await heard)) };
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

export async function openBrowser(folder: string): Promise<BrowserContext> {
  const tone = join(folder, 'tone.wav');
  await writeFile(tone, steadyTone());
  const browser = await chromium.launchPersistentContext(join(folder, 'profile'), {
    executablePath: findBrowser(),
    args: [
      '--use-fake-device-for-media-stream',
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

async function openPhone(
  browser: BrowserContext,
  port: number,
  name: (typeof people)[number],
  messages: number,
): Promise<PhoneInTab> {
  const page = await browser.newPage();
  await page.setViewportSize({ width: 390, height: 844 });
  await page.goto(`http://127.0.0.1:${port}/?phone=${name}&os=${name === 'bob' ? 'ios' : 'android'}`);
  await appOf(page);
  await page.evaluate(() => {
    const { setPermission } = window.phone.controls;
    setPermission('contacts', 'blocked');
    for (const one of ['microphone', 'bluetooth', 'display-over-apps'] as const) setPermission(one, 'granted');
  });
  const app = page.frameLocator('iframe[title="Nuvra"]');
  await signIn(app, name, PASSWORD);
  await isAtHome(app, name);
  await fillAccount(await appOf(page), addressOf(name), messages);
  await page.reload();
  await isAtHome(app, name);
  return { page, app, frame: await appOf(page) };
}

export async function appOf(page: Page): Promise<Frame> {
  await page.waitForFunction(() => window.phone?.controls.view().appState === 'active');
  return page.frames().find((frame) => frame.url().includes('/app.html'))!;
}

/** As if they had come one a minute. Half of them belong to one long conversation. */
const fillAccount = async (app: Frame, account: string, messages: number): Promise<void> =>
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

type Watched = typeof globalThis & { connections: RTCPeerConnection[] };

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

const couples = new Map<number, Promise<Couple>>();
async function callWith(messages: number): Promise<Moments> {
  if (!couples.has(messages)) couples.set(messages, Couple.meet(messages));
  return (await couples.get(messages)!).call();
}

export const callRows: BenchRow[] = [
  {
    name: 'a call: from "Start now" to sound on both sides',
    measure: async (messages) => {
      const { heard, started } = await callWith(messages);
      return heard - started;
    },
  },
  {
    name: 'from accepting it to sound on both sides',
    measure: async (messages) => {
      const { accepted, heard } = await callWith(messages);
      return heard - accepted;
    },
  },
];

export async function endCalls(): Promise<void> {
  for (const couple of couples.values()) await (await couple).part();
}
