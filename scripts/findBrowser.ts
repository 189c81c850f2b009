import { spawnSync } from 'node:child_process';
import { accessSync, constants, existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { chromium } from 'playwright';

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome'];

function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

const onPath = (): string | undefined =>
  (process.env['PATH'] ?? '')
    .split(delimiter)
    .flatMap((folder) => names.map((name) => join(folder, name)))
    .find(isExecutable);

const canRun = (command: string, ...given: string[]): boolean =>
  spawnSync(command, given, { stdio: 'ignore', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } }).status ===
  0;

/** A Chromium from the PATH, or one that Playwright or the system's package manager fetches. */
export function findBrowser(): string {
  const fetched = chromium.executablePath();
  const found = onPath() ?? (existsSync(fetched) ? fetched : undefined);
  if (found) return found;
  console.log('Fetching Chromium for the tests (once)...');
  if (canRun('npx', 'playwright', 'install', 'chromium')) return fetched;
  if (process.getuid?.() === 0 && canRun('apt-get', 'update')) canRun('apt-get', 'install', '-y', 'chromium');
  const installed = onPath();
  if (!installed)
    throw new Error('No Chromium on the PATH, and none could be fetched: install one, for instance "chromium".');
  return installed;
}
