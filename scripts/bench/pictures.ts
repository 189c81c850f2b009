import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { encode } from 'jpeg-js';
import { chromium, type Page } from 'playwright';
import { startServer } from '../../server';
import { signIn } from '../../test/browser/atThePhone';
import { addressOf, keysOf, PASSWORD } from '../../test/kit/people';
import { deploymentFor, servesDeployment } from '../deployment';
import { findBrowser } from '../findBrowser';
import { serveBuild } from '../serveBuild';
import type { BenchRow } from './BenchRow';

const CONTACTS = 2000;
const PIXELS = 96;

/** About as large as a real face. */
function picture(seed: number): string {
  const data = Uint8Array.from({ length: PIXELS * PIXELS * 4 }, (_, at) => (at * (seed + 3) + (at >> 7) * 31) & 255);
  return Buffer.from(encode({ width: PIXELS, height: PIXELS, data }, 30).data).toString('base64');
}

/** Whoever is looked for is found: the list can be used. */
async function canBeUsed(page: Page): Promise<void> {
  const app = page.frameLocator('iframe[title="Nuvra"]');
  await app.getByRole('searchbox').fill(`Person ${CONTACTS - 1}`);
  await app.getByRole('button', { name: `Person ${CONTACTS - 1}` }).waitFor({ timeout: 120_000 });
}

/** The phone's index of them. */
async function storedPictures(page: Page): Promise<string> {
  const app = page.frames().find((frame) => frame.url().includes('/app.html'))!;
  return app.evaluate(async () => {
    const { files } = window.facilities!;
    const index = `${files.documents}/account_storage/alice_at_alpha_test/avatars/index.json`;
    return files.readText(index).catch(() => '');
  });
}

async function timed(work: () => Promise<void>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** How long a new phone takes after "Sign In", and the same phone at its next start, when it has all pictures. */
async function measure(pictures: number): Promise<{ isNew: number; hasAll: number }> {
  const server = await startServer({ addressBook: true });
  const { escrow, public: publicKey } = keysOf('alice');
  const contacts = Array.from({ length: CONTACTS }, (_, at) => ({
    id: `id${at}`,
    name: `Person ${at}`,
    uris: [{ uri: `person${at}@alpha.test`, id: `a${at}`, type: 'sip', default: true }],
  }));
  const faces = Object.fromEntries(contacts.slice(0, pictures).map(({ id }, at) => [id, picture(at % 50)]));
  await server.controls.seedAccount({
    address: addressOf('alice'),
    password: PASSWORD,
    publicKey,
    escrowedKey: escrow,
    book: { contacts, pictures: faces },
  });
  const build = await serveBuild([servesDeployment(deploymentFor(server))]);
  const folder = await mkdtemp(join(tmpdir(), 'nuvra-pictures-'));
  const browser = await chromium.launchPersistentContext(folder, { executablePath: findBrowser() });
  try {
    const page = await browser.newPage();
    await page.setViewportSize({ width: 390, height: 844 });
    await page.goto(`http://127.0.0.1:${build.port}/?phone=alice`);
    await page.waitForFunction(() => window.phone?.controls.view().appState === 'active');
    await page.evaluate(() => {
      for (const one of ['contacts', 'notifications'] as const) window.phone.controls.setPermission(one, 'blocked');
    });
    const isNew = await timed(async () => {
      await signIn(page.frameLocator('iframe[title="Nuvra"]'), 'alice', PASSWORD);
      await canBeUsed(page);
    });
    // The index comes last: then none of them travels again.
    while (!(await storedPictures(page)).includes(`"id${pictures - 1}"`)) await page.waitForTimeout(2000);
    const hasAll = await timed(async () => {
      await page.reload();
      await canBeUsed(page);
    });
    return { isNew, hasAll };
  } finally {
    await browser.close();
    await build.close();
    await server.stop();
    await rm(folder, { recursive: true, force: true });
  }
}

export const pictureRows: BenchRow[] = [
  { name: 'from signing in to the contacts, on a new phone', measure: async (size) => (await measure(size)).isNew },
  { name: 'the same with all pictures on the phone', measure: async (size) => (await measure(size)).hasAll },
];
