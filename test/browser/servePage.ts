import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { TestProject } from 'vitest/node';
import { servesGuests } from '../../scripts/deployment';
import { findBrowser } from '../../scripts/findBrowser';
import { servesHelper } from '../../scripts/helper';
import { serveBuild } from '../../scripts/serveBuild';

declare module 'vitest' {
  interface ProvidedContext {
    pagePort: number;
    browserPath: string;
    /** Answers with the headers that it gets. */
    mirror: string;
  }
}

/** One server of the built page for all test files. */
export default async function servePage({ provide }: TestProject): Promise<() => Promise<void>> {
  provide('browserPath', findBrowser());
  const mirror = createServer(({ headers }, response) => void response.end(JSON.stringify(headers)));
  await once(mirror.listen(0, '127.0.0.1'), 'listening');
  const mirrorUrl = `http://127.0.0.1:${(mirror.address() as AddressInfo).port}`;
  provide('mirror', mirrorUrl);
  const { port, close } = await serveBuild([servesHelper(mirrorUrl), servesGuests]);
  provide('pagePort', port);
  return async () => {
    mirror.close();
    await close();
  };
}
