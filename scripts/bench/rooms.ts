import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { startServer } from '../../server';
import { choose, isAtHome } from '../../test/browser/atThePhone';
import { deploymentFor, servesDeployment } from '../deployment';
import { serveBuild } from '../serveBuild';
import type { BenchRow } from './BenchRow';
import { openBrowser, openPhone, type PhoneInTab, secretsOf, type Watched } from './calls';

const LOOK_MS = 5000;
/** One computer plays all the phones: it sends and shows 36 pictures at once. */
const PICTURES_A_SECOND = 5;
const PATIENCE_MS = 120_000;
const names = ['anna', 'ben', 'cleo', 'dan', 'eve', 'finn'];

/** People who sit in one room, with sound and pictures. */
class Gathering {
  private seated = 0;

  private constructor(
    private readonly phones: PhoneInTab[],
    readonly end: () => Promise<void>,
  ) {}

  static async invite(): Promise<Gathering> {
    const server = await startServer({ addressBook: false });
    const build = await serveBuild([servesDeployment(deploymentFor(server))]);
    const folder = await mkdtemp(join(tmpdir(), 'nuvra-rooms-'));
    const browser = await openBrowser(folder, PICTURES_A_SECOND);
    browser.setDefaultTimeout(PATIENCE_MS);
    const phones: PhoneInTab[] = [];
    for (const name of names) {
      // Whose keys they are makes no difference here.
      await server.controls.seedAccount({ address: `${name}@alpha.test`, ...secretsOf('alice') });
      phones.push(await openPhone(browser, build.port, name));
    }
    return new Gathering(phones, async () => {
      await browser.close();
      await build.close();
      await server.stop();
      await rm(folder, { recursive: true, force: true });
    });
  }

  /** As many people sit there afterwards. */
  async become(people: number): Promise<void> {
    while (this.seated > people) await this.leave();
    while (this.seated < people) await this.enter();
  }

  /** Resolves with the time from the last one's "Start now" until they hear and see the others. */
  async welcome(people: number): Promise<number> {
    await this.become(people - 1);
    return this.enter();
  }

  private async enter(): Promise<number> {
    const { app, frame } = this.phones[this.seated]!;
    const met = frame.evaluate(meetOthers, this.seated);
    await choose(app, 'Join conference...');
    const field = app.getByLabel('Room name or dial-in number');
    await field.click();
    await field.fill('bench');
    await app.getByRole('button', { name: 'Video', exact: true }).click();
    const pressed = Date.now();
    await app.getByRole('button', { name: 'Start now', exact: true }).click();
    this.seated += 1;
    return (await met) - pressed;
  }

  private async leave(): Promise<void> {
    this.seated -= 1;
    const { app, page } = this.phones[this.seated]!;
    // On the phone's own card: the room's buttons hide from those who watch.
    await page.evaluate(() => window.phone.controls.endCall(window.phone.controls.view().calls[0]!.uuid));
    await isAtHome(app, names[this.seated]!);
  }
}

/** Runs in the app's window: when each of the others is heard, and seen as far as a phone shows them: three at once. */
async function meetOthers(others: number): Promise<number> {
  const { connections } = globalThis as Watched;
  connections.length = 0;
  const lookAgain = (): Promise<void> => new Promise((again) => setTimeout(again, 10));
  while (connections.length === 0) await lookAgain();
  for (;;) {
    const reports = await Promise.all(connections.map((connection) => connection.getStats()));
    const count = (what: 'totalAudioEnergy' | 'framesDecoded'): number =>
      reports.filter((report) => {
        const entries = [
          ...(report as unknown as Map<string, { type: string } & Partial<Record<typeof what, number>>>),
        ];
        return entries.some(([, entry]) => entry.type === 'inbound-rtp' && (entry[what] ?? 0) > 0);
      }).length;
    if (count('totalAudioEnergy') >= others && count('framesDecoded') >= Math.min(others, 3)) return Date.now();
    await lookAgain();
  }
}

let gathering: Promise<Gathering> | undefined;
const room = (): Promise<Gathering> => (gathering ??= Gathering.invite());

export const roomRows: BenchRow[] = [
  { name: 'a newcomer to a room meets everybody after', measure: async (people) => (await room()).welcome(people) },
  {
    name: 'what the room costs the server',
    unit: ' % of a core',
    measure: async (people) => {
      await (await room()).become(people);
      const before = process.cpuUsage();
      await sleep(LOOK_MS);
      const { system, user } = process.cpuUsage(before);
      return (user + system) / 10 / LOOK_MS;
    },
  },
];

export const endRooms = async (): Promise<void> => (await gathering)?.end();
