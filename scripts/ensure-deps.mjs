// Runs before start, test and build: a fresh clone, or one whose lock has changed, installs itself. Node built-ins only.
import { execSync } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
const root = new URL('../', import.meta.url);
const stamp = new URL('node_modules/.lock-copy', root);
const lock = readFileSync(new URL('package-lock.json', root), 'utf8');
if (!existsSync(stamp) || readFileSync(stamp, 'utf8') !== lock) {
  execSync('npm ci --no-audit --no-fund', { cwd: root, stdio: 'inherit' });
  writeFileSync(stamp, lock);
}
