import { afterEach, beforeEach } from 'vitest';
import { type LocalServer, type ServerOptions, startServer } from '..';
import { RawClient } from './RawClient';

export const ALICE = 'alice@alpha.test';
export const BOB = 'bob@alpha.test';
export const MALLORY = 'mallory@alpha.test';
export const DORA = 'dora@beta.test';
const accounts = Object.fromEntries([ALICE, BOB, MALLORY, DORA].map((address) => [address, 'secret']));

interface Town {
  server: LocalServer;
  signIn(name: string, device?: string): Promise<RawClient>;
}

/** A server of its own for every test, and four people who may sign in there. */
export function town(options: ServerOptions = {}): Town {
  const place = {
    signIn: (name: string, device?: string) => RawClient.signIn(place.server, name, device),
  } as Town;
  beforeEach(async () => {
    place.server = await startServer({ accounts, ...options });
  });
  afterEach(() => place.server.stop());
  return place;
}
