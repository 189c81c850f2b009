// Every check that a change must pass, the quickest first. `npm test -- rules`, `-- scenarios` and `-- screens` run one
// level each.
import { spawn } from 'node:child_process';
import { runnerImport } from 'vite';

const only = process.argv[2];
const quiet = ['types', 'lint', 'format'];

const run = (name, command) =>
  new Promise((done) => {
    const began = Date.now();
    const child = spawn(command, {
      shell: true,
      env: { ...process.env, FORCE_COLOR: process.stdout.isTTY ? '1' : '0' },
    });
    let output = '';
    child.stdout.on('data', (text) => (output += text));
    child.stderr.on('data', (text) => (output += text));
    child.on('close', (code) => {
      const seconds = ((Date.now() - began) / 1000).toFixed(1);
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${name} (${seconds} s)`);
      if (code !== 0 || !quiet.includes(name)) console.log(output.trimEnd());
      done(code === 0);
    });
  });

const checks = () =>
  Promise.all([
    run('types', 'tsc -p .'),
    run('lint', 'oxlint --type-aware --deny-warnings src phone server test scripts'),
    run('format', 'biome format .'),
  ]);
const rules = () => run('rules', 'vitest run --project rules');
const scenarios = () => run('scenarios', 'vitest run --project scenarios');
const hasBrowser = async () => {
  const { module } = await runnerImport('./scripts/findBrowser.ts');
  try {
    return Boolean(module.findBrowser());
  } catch (error) {
    console.log(`FAILED screens in Chromium: ${error.message}`);
    return false;
  }
};
const screens = async () =>
  (await hasBrowser()) && (await run('screens in Chromium', 'vitest run --config vitest.browser.config.ts'));

const parts = { checks, rules, scenarios, screens };
if (only && !(only in parts)) {
  console.error(`There is no part "${only}": ${Object.keys(parts).join(', ')}`);
  process.exit(1);
}
const results = [];
for (const part of only ? [parts[only]] : Object.values(parts)) results.push(await part());
process.exit(results.flat().every(Boolean) ? 0 : 1);
