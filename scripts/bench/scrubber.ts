import { spawnSync } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium } from 'playwright';
import { preview } from 'vite';
import { findBrowser } from '../findBrowser';

const STEPS = 60;

/** How much longer one step along a way of 5,000 positions takes than along one of 50, until it is painted. */
export async function measureScrubber(print: (name: string, figure: string) => void): Promise<void> {
  const folder = await mkdtemp(join(tmpdir(), 'nuvra-scrubber-'));
  const config = 'scripts/bench/scrubber/vite.config.ts';
  const given = ['vite', 'build', '--config', config, '--outDir', folder, '--emptyOutDir', '--logLevel', 'warn'];
  const { status } = spawnSync('npx', given, {
    stdio: 'inherit',
    env: { ...process.env, NODE_ENV: 'production', VITE_CACHE: join(folder, '.cache') },
  });
  if (status !== 0) throw new Error('The page with the map was not built');
  const server = await preview({
    configFile: false,
    build: { outDir: folder },
    preview: { host: '127.0.0.1', port: 0 },
    logLevel: 'warn',
  });
  // Frames as fast as they can be drawn: else every step takes as long as the screen does.
  const args = ['--disable-frame-rate-limit', '--disable-gpu-vsync'];
  const browser = await chromium.launch({ executablePath: findBrowser(), args });
  try {
    const page = server.resolvedUrls!.local[0]!;
    const [few, many] = [await stepMs(browser, page, 50), await stepMs(browser, page, 5000)];
    print(
      'one step along a way on the map',
      `${few.toFixed(1)} ms of 50, ${many.toFixed(1)} ms of 5,000 positions: ${(many / few).toFixed(1)} x`,
    );
  } finally {
    await browser.close();
    await server.close();
    await rm(folder, { recursive: true, force: true });
  }
}

async function stepMs(browser: Browser, url: string, positions: number): Promise<number> {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  await page.goto(`${url}?positions=${positions}`);
  await page.getByRole('slider').waitFor();
  const ms = await page.evaluate(async (steps) => {
    const slider = document.querySelector('[role="slider"]')!;
    const painted = (): Promise<number> => new Promise((given) => requestAnimationFrame(() => setTimeout(given)));
    const times: number[] = [];
    for (let step = 0; step < steps; step += 1) {
      const began = performance.now();
      const key = Math.floor(step / 15) % 2 ? 'ArrowRight' : 'ArrowLeft';
      slider.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
      await painted();
      times.push(performance.now() - began);
    }
    return times.sort((one, other) => one - other)[Math.floor(steps / 2)]!;
  }, STEPS);
  await page.close();
  return ms;
}
