import { spawnSync } from 'node:child_process';
import { mkdtemp, rm } from 'node:fs/promises';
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
  const folder = await mkdtemp(join(tmpdir(), 'nuvra-build-'));
  const remove = (): Promise<void> => rm(folder, { recursive: true, force: true });
  // In a process of its own: in this one, tests and benchmarks may have chosen other builds of the libraries.
  const { status } = spawnSync('npx', ['vite', 'build', '--outDir', folder, '--emptyOutDir', '--logLevel', 'warn'], {
    stdio: 'inherit',
    env: { ...process.env, NODE_ENV: 'production' },
  });
  if (status !== 0) {
    await remove();
    throw new Error('The production build failed');
  }
  const server = await preview({
    build: { outDir: folder },
    preview: { host: '127.0.0.1', port, strictPort: port !== 0 },
    plugins,
    logLevel: 'warn',
  }).catch(async (error: Error) => {
    await remove();
    throw error;
  });
  return {
    folder,
    port: Number(new URL(server.resolvedUrls!.local[0]!).port),
    async close() {
      await server.close();
      await remove();
    },
  };
}
