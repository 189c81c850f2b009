import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Plugin, preview } from 'vite';

export interface ServedBuild {
  folder: string;
  port: number;
  close(): Promise<void>;
}

/** A production build of its own, which nobody else overwrites, and a server for it: on any free port, if none is given. */
export async function serveBuild(plugins: Plugin[] = [], port = 0): Promise<ServedBuild> {
  const place = mkdtempSync(join(tmpdir(), 'nuvra-build-'));
  const folder = join(place, 'page');
  // Whoever ends the process waits for nothing.
  process.once('exit', () => rmSync(place, { recursive: true, force: true }));
  // In a process of its own: in this one, tests and benchmarks may have chosen other builds of the libraries.
  const { status } = spawnSync('npx', ['vite', 'build', '--outDir', folder, '--emptyOutDir', '--logLevel', 'warn'], {
    stdio: 'inherit',
    env: { ...process.env, NODE_ENV: 'production', VITE_CACHE: join(place, 'cache') },
  });
  if (status !== 0) throw new Error('The production build failed');
  const server = await preview({
    build: { outDir: folder },
    preview: { host: '127.0.0.1', port, strictPort: port !== 0 },
    plugins,
    logLevel: 'warn',
  });
  return {
    folder,
    port: Number(new URL(server.resolvedUrls!.local[0]!).port),
    close: () => server.close(),
  };
}
