import { execFileSync } from 'node:child_process';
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

/** A Chromium from the PATH, or one that Playwright has or fetches. */
export function findBrowser(): string {
  const folders = (process.env['PATH'] ?? '').split(delimiter);
  const onPath = names.flatMap((name) => folders.map((folder) => join(folder, name))).find(isExecutable);
  if (onPath) return onPath;
  const fetched = chromium.executablePath();
  if (!existsSync(fetched)) {
    console.log('Fetching Chromium for the tests (once)...');
    try {
      execFileSync('npx', ['playwright', 'install', 'chromium'], { stdio: 'ignore' });
    } catch {
      throw new Error('No Chromium on the PATH, and none could be fetched: install one, for instance "chromium".');
    }
  }
  return fetched;
}
