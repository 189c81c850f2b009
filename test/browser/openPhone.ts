import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type BrowserContext, chromium, type Frame, type FrameLocator, type Page } from 'playwright';
import { afterAll, afterEach, inject } from 'vitest';
import type { PhoneControls } from '../../phone/controls';
import { deploymentFor } from '../../scripts/deployment';
import type { LocalServer } from '../../server';
import type { Phone } from '../../src/platform/phone';

type RemoteControls = {
  [Name in Exclude<keyof PhoneControls, 'watch'>]: (
    ...given: Parameters<PhoneControls[Name]>
  ) => Promise<Awaited<ReturnType<PhoneControls[Name]>>>;
};

export interface PhoneInBrowser {
  page: Page;
  /** What the user sees of the app. */
  app: FrameLocator;
  /** What a person does to the phone; the tester's panel calls the same. */
  controls: RemoteControls;
  /** Runs a function in the app's window, with the phone as the app has it. It can't see anything outside itself. */
  inApp<Given, Answer>(run: (phone: Phone, given: Given) => Answer | Promise<Answer>, given?: Given): Promise<Answer>;
  reload(): Promise<void>;
  /** Closes the page at once, whatever it does. The same name opened again finds what it had stored. */
  kill(): Promise<void>;
}

export interface OpenOptions {
  /** The app's service; without one there is nobody to sign in to. */
  server?: Pick<LocalServer, 'url' | 'wsServer'>;
  os?: 'android' | 'ios';
  width?: number;
  height?: number;
  /** What the app does only after half a minute or later comes 20 times sooner. All else keeps its pace. */
  hurries?: boolean;
}

const NOWHERE = { url: 'http://127.0.0.1:9', wsServer: 'ws://127.0.0.1:9/ws' };

const switches = [
  '--use-fake-device-for-media-stream=device-count=3,display-media-type=browser',
  '--use-fake-ui-for-media-stream',
  '--autoplay-policy=no-user-gesture-required',
  '--disable-features=WebRtcHideLocalIpsWithMdns',
];

let browser: Promise<{ context: BrowserContext; profile: string }> | undefined;
let testNumber = 0;

/** On disk: in a private window the database commits a hundred times slower. */
async function startBrowser(): Promise<{ context: BrowserContext; profile: string }> {
  const profile = await mkdtemp(join(tmpdir(), 'nuvra-browser-'));
  const context = await chromium.launchPersistentContext(profile, {
    executablePath: inject('browserPath'),
    args: switches,
  });
  return { context, profile };
}

afterEach(async () => {
  testNumber++; // an address of its own gives the next test empty storage
  const pages = (await browser)?.context.pages() ?? [];
  await Promise.all(pages.slice(1).map((page) => page.close())); // the first keeps the browser open
});

afterAll(async () => {
  if (!browser) return;
  const { context, profile } = await browser;
  browser = undefined;
  await context.close();
  await rm(profile, { recursive: true, force: true });
});

/** A phone in a tab of its own, with the app in front. Within one test, each name keeps its storage. */
export async function openPhone(name: string, options: OpenOptions = {}): Promise<PhoneInBrowser> {
  const { server = NOWHERE, os = 'android', width = 1280, height = 900, hurries = false } = options;
  browser ??= startBrowser();
  const page = await (await browser).context.newPage();
  await page.setViewportSize({ width, height });
  if (hurries) await page.addInitScript(hurryTimers);
  await page.route('**/deployment.json', (route) => route.fulfill({ json: deploymentFor(server) }));
  await page.goto(`http://test-${testNumber}.localhost:${inject('pagePort')}/?phone=${name}&os=${os}`);
  await appInFront(page);
  return {
    page,
    app: page.frameLocator('iframe[title="Nuvra"]'),
    controls: controlsOf(page),
    async inApp(run, given) {
      const phone = await (await appInFront(page)).evaluateHandle(() => window.facilities!);
      return phone.evaluate(run as never, given) as never;
    },
    async reload() {
      await page.reload();
      await appInFront(page);
    },
    kill: () => page.close(),
  };
}

/** Runs in the page. The timers tick in a worker, which is told the delays. */
function hurryTimers(): void {
  const { postMessage } = Worker.prototype;
  Worker.prototype.postMessage = function (this: Worker, ...[given, ...more]: unknown[]): void {
    const order = Object(given) as { kind?: unknown; ms?: unknown };
    const isLong = typeof order.kind === 'string' && typeof order.ms === 'number' && order.ms >= 30_000;
    const hurried = isLong ? { ...order, ms: Number(order.ms) / 20 } : given;
    Reflect.apply(postMessage, this, [hurried, ...more]);
  };
}

async function appInFront(page: Page): Promise<Frame> {
  const isActive = (): boolean => window.phone?.controls.view().appState === 'active';
  await page.waitForFunction(isActive).catch(async (error: Error) => {
    throw new Error(`The app is not in front; the page says "${await page.innerText('body')}"`, { cause: error });
  });
  return page.frames().find((frame) => frame.url().includes('/app.html'))!;
}

function controlsOf(page: Page): RemoteControls {
  const press = ([name, given]: [keyof RemoteControls, unknown[]]): unknown =>
    (window.phone.controls[name] as (...values: unknown[]) => unknown)(...given);
  return new Proxy({} as RemoteControls, {
    get:
      (_, name) =>
      (...given: unknown[]) =>
        page.evaluate(press, [name as keyof RemoteControls, given] as [keyof RemoteControls, unknown[]]),
  });
}
