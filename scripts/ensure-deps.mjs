// Runs before start, test and build: a fresh clone, or one whose lock has changed, installs itself. Node built-ins only.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';

const root = new URL('../', import.meta.url);
const stamp = new URL('node_modules/.lock-copy', root);
const lock = readFileSync(new URL('package-lock.json', root), 'utf8');

const [major, minor] = process.versions.node.split('.').map(Number);
if (!(major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19))) {
  console.error(`Nuvra needs Node.js 20.19, or 22.12 or later; this is ${process.version}.`);
  process.exit(1);
}
if (!existsSync(stamp) || readFileSync(stamp, 'utf8') !== lock) {
  console.log('Installing what Nuvra needs...');
  // "npm ci" empties node_modules first, which whoever works here beside us would not survive.
  const how = existsSync(new URL('node_modules', root)) ? 'install' : 'ci';
  const { status, stderr } = spawnSync('npm', [how, '--no-audit', '--no-fund'], { cwd: root, encoding: 'utf8' });
  if (status !== 0) {
    const isOffline = /ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ETIMEDOUT|ENETUNREACH/.test(stderr);
    console.error(
      `Could not install the packages: ${isOffline ? 'the npm registry can not be reached.' : `\n${stderr}`}`,
    );
    process.exit(1);
  }
  writeFileSync(stamp, lock);
}
