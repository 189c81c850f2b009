// Runs before start, test and build: a fresh clone, or one whose lock has changed, installs itself. Whatever interrupts
// that, the next command begins anew. Node.js built-ins only.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { copyFileSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const [major, minor] = process.versions.node.split('.').map(Number);
if (!(major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19))) {
  console.error(`Nuvra needs Node.js 20.19, or 22.12 or later; this is ${process.version}.`);
  process.exit(1);
}

process.chdir(fileURLToPath(new URL('../', import.meta.url)));
const INSTALLED_LOCK = 'node_modules/.lock-copy';
const NPM_IS_THROUGH = 'node_modules/.package-lock.json'; // npm writes it last
const lock = readFileSync('package-lock.json', 'utf8');
const isInstalled = () => existsSync(INSTALLED_LOCK) && readFileSync(INSTALLED_LOCK, 'utf8') === lock;
const remove = (path) => rmSync(path, { recursive: true, force: true, maxRetries: 5 });

if (!isInstalled()) {
  const turn = await takeTurn();
  if (!isInstalled()) install();
  turn.close();
  process.exit();
}

/** Two first commands side by side: the second one waits until the first is through, or gone. */
async function takeTurn() {
  const whoAndWhere = `${process.getuid?.()} ${process.cwd()}`;
  const name = `nuvra-${createHash('sha256').update(whoAndWhere).digest('hex').slice(0, 16)}`;
  const door = join(process.platform === 'win32' ? String.raw`\\.\pipe` : tmpdir(), name);
  for (;;) {
    const turn = createServer();
    const isTaken = await new Promise((answer) => {
      turn.once('error', ({ code }) => answer(code === 'EADDRINUSE')).listen(door, () => answer(false));
    });
    if (!isTaken) return turn;
    await new Promise((over) => {
      connect(door) // the system hangs up for whoever was killed
        .once('connect', () => console.log('Waiting for another command, which installs what Nuvra needs...'))
        .once('error', ({ code }) => code === 'ECONNREFUSED' && remove(door)) // nobody is behind it any more
        .once('close', over);
    });
  }
}

function install() {
  console.log('Installing what Nuvra needs. The first time, this takes a minute or two...');
  if (existsSync(NPM_IS_THROUGH)) {
    // Only what differs, for whoever works here beside us.
    remove(INSTALLED_LOCK);
    remove(NPM_IS_THROUGH);
    npm('install', '.');
  } else {
    // Elsewhere: so node_modules is whole or not there, and no npm that has outlived its command writes into it.
    removeStages();
    const folder = `.local/install/${process.pid}`;
    mkdirSync(folder, { recursive: true });
    for (const file of ['package.json', 'package-lock.json', '.npmrc']) copyFileSync(file, join(folder, file));
    npm('ci', folder);
    remove('node_modules');
    renameSync(join(folder, 'node_modules'), 'node_modules');
    removeStages();
  }
  writeFileSync(INSTALLED_LOCK, lock);
}

/** Where installations have begun. */
function removeStages() {
  try {
    remove('.local/install');
  } catch {} // such an npm still writes there: the next installation tidies up
}

function npm(command, cwd) {
  const { status, stderr } = spawnSync(`npm ${command}`, { cwd, shell: true, encoding: 'utf8' });
  if (status === 0) return;
  const isOffline = /ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ETIMEDOUT|ENETUNREACH/.test(stderr);
  console.error(
    `Could not install the packages: ${isOffline ? 'the npm registry can not be reached.' : `\n${stderr}`}`,
  );
  process.exit(1);
}
