// What a stranger sees first: `npm start` in a fresh clone prints an address, and there a phone shows the app.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:net';
import { createInterface } from 'node:readline';

const WITHIN_MS = 4 * 60_000; // it installs the packages first

async function freePort() {
  const taken = createServer().listen(0, '127.0.0.1');
  await once(taken, 'listening');
  const { port } = taken.address();
  taken.close();
  return String(port);
}

const env = { ...process.env, PORT: await freePort(), SERVER_PORT: await freePort() };
const started = spawn('npm', ['start'], { env, stdio: ['ignore', 'pipe', 'inherit'], detached: true });
const stop = () => process.kill(-started.pid, 'SIGTERM'); // with what npm has started
const tooLate = setTimeout(() => {
  console.error(`npm start printed no address within ${WITHIN_MS / 1000} s`);
  stop();
}, WITHIN_MS);

let address;
for await (const line of createInterface(started.stdout)) {
  [address] = /http:\S+\?phone=\w+/.exec(line) ?? [];
  if (address) break;
}
clearTimeout(tooLate);
if (!address) process.exit(1);
started.stdout.resume();

try {
  const { chromium } = await import('playwright');
  const { runnerImport } = await import('vite');
  const { module } = await runnerImport('./scripts/findBrowser.ts');
  const browser = await chromium.launch({ executablePath: module.findBrowser() });
  const page = await browser.newPage();
  await page.goto(address);
  await page.frameLocator('iframe[title="Nuvra"]').getByLabel('SIP address').waitFor();
  await browser.close();
  console.log('ok     npm start shows a phone');
} finally {
  stop();
}
