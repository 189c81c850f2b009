import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { furnish } from './furnish';
import type { LocalServer, ServerOptions } from './LocalServer';
import { holdFolder } from './store/holdFolder';
import { loadStamps } from './store/Stamps';
import { Store } from './store/Store';

const domains = ['alpha.test', 'beta.test'];
const TIDY_UP_MS = 60 * 60 * 1000;

export async function startServer(options: ServerOptions = {}): Promise<LocalServer> {
  const folder = options.folder ?? (await mkdtemp(join(tmpdir(), 'nuvra-server-')));
  const release = await holdFolder(folder);
  const store = new Store(options.folder ? join(folder, 'server.db') : null, (error) => {
    // Nobody was told that it worked: cut off, clients come back and send again.
    console.error('The disk refused to store:', error);
    rooms.entrance.cutAll();
  });
  const place = { port: 0, url: '', wsServer: '' };
  const rooms = furnish({
    store,
    stamps: loadStamps(store),
    folder,
    domains,
    place: () => place,
    addressBook: options.addressBook ?? true,
    publicUrl: options.publicUrl,
    remoteControls: options.remoteControls ?? false,
  });
  const tidying = setInterval(() => rooms.tidyUp(), TIDY_UP_MS);

  async function end(closeStore: () => void): Promise<void> {
    clearInterval(tidying);
    rooms.timers.stop();
    closeStore();
    await rooms.entrance.close();
    rooms.conferences.endAll();
    await release();
    if (!options.folder) await rm(folder, { recursive: true, force: true });
  }

  try {
    for (const [address, password] of Object.entries(options.accounts ?? {})) rooms.accounts.create(address, password);
    await store.safe();
    place.port = await rooms.entrance.open(options.port ?? 0);
    place.url = `http://localhost:${place.port}`;
    place.wsServer = `ws://localhost:${place.port}/ws`;
  } catch (error) {
    await end(() => store.abandon());
    throw error;
  }
  return {
    ...place,
    domains,
    controls: rooms.controls,
    stop: () => end(() => store.close()),
    kill: () => end(() => store.abandon()),
  };
}
