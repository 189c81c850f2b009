import type { TestProject } from 'vitest/node';
import { findBrowser } from '../../scripts/findBrowser';
import { serveBuild } from '../../scripts/serveBuild';

declare module 'vitest' {
  interface ProvidedContext {
    pagePort: number;
    browserPath: string;
  }
}

/** One server of the built page for all test files. */
export default async function servePage({ provide }: TestProject): Promise<() => Promise<void>> {
  provide('browserPath', findBrowser());
  const { port, close } = await serveBuild();
  provide('pagePort', port);
  return close;
}
