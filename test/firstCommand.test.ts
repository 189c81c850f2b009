import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmod, cp, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';

/** Half of a package is there until the test lets npm finish. */
const NPM = `#!/bin/sh
echo "$1" >> "$CLONE/asked"
mkdir -p node_modules
echo half > node_modules/package
while [ ! -e "$CLONE/finish" ]; do sleep 0.02; done
echo whole > node_modules/package
touch node_modules/.package-lock.json
`;

async function freshClone(): Promise<{
  in: (name: string) => string;
  run(): ChildProcess;
  asked(): Promise<string[]>;
}> {
  const folder = await mkdtemp(join(tmpdir(), 'my projects '));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  const place = (name: string): string => join(folder, name);
  await mkdir(place('bin'));
  await writeFile(place('bin/npm'), NPM);
  await chmod(place('bin/npm'), 0o755);
  await cp('scripts/ensure-deps.mjs', place('scripts/ensure-deps.mjs'));
  for (const name of ['package.json', 'package-lock.json', '.npmrc']) await writeFile(place(name), '');
  const env = { ...process.env, CLONE: folder, PATH: `${place('bin')}:${process.env['PATH']}` };
  return {
    in: place,
    run: () => spawn(process.execPath, [place('scripts/ensure-deps.mjs')], { env, detached: true }),
    asked: async () => (await readFile(place('asked'), 'utf8').catch(() => '')).split('\n').filter(Boolean),
  };
}

test('whatever becomes of the first command, the next one ends with everything installed', async () => {
  const clone = await freshClone();
  const first = clone.run();
  await expect.poll(clone.asked).toEqual(['ci']);
  const second = clone.run();
  const [said] = (await once(second.stdout!, 'data')) as [Buffer];
  expect(String(said)).toContain('Waiting for another command');
  first.kill('SIGKILL'); // its npm goes on
  await expect.poll(clone.asked).toEqual(['ci', 'ci']);
  await writeFile(clone.in('finish'), '');
  expect(await once(second, 'exit')).toEqual([0, null]);
  expect(await readFile(clone.in('node_modules/package'), 'utf8')).toBe('whole\n');
  await once(clone.run(), 'exit');
  expect(await clone.asked()).toEqual(['ci', 'ci']);

  await rm(clone.in('finish'));
  await writeFile(clone.in('package-lock.json'), 'another one');
  const update = clone.run();
  await expect.poll(clone.asked).toEqual(['ci', 'ci', 'install']);
  process.kill(-update.pid!, 'SIGINT'); // as Ctrl-C does
  await once(update, 'exit');
  await writeFile(clone.in('package-lock.json'), '');
  await writeFile(clone.in('finish'), '');
  await once(clone.run(), 'exit');
  expect(await clone.asked()).toEqual(['ci', 'ci', 'install', 'ci']);
});
