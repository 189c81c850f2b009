import { existsSync } from 'node:fs';
import { preview } from 'vite';
import type { TestProject } from 'vitest/node';
import { findBrowser } from '../../scripts/findBrowser';

declare module 'vitest' {
  interface ProvidedContext {
    pagePort: number;
    browserPath: string;
  }
}

/** One server of the built page for all test files. */
export default async function servePage({ provide }: TestProject): Promise<() => Promise<void>> {
  if (!existsSync('dist/index.html')) throw new Error('There is no production build yet: "npm run build" makes it.');
  provide('browserPath', findBrowser());
  const server = await preview({ preview: { host: '127.0.0.1', port: 0 }, logLevel: 'warn' });
  provide('pagePort', Number(new URL(server.resolvedUrls!.local[0]!).port));
  return () => server.close();
}
