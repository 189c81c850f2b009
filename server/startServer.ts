import type { LocalServer, ServerOptions } from './LocalServer';

export async function startServer(_options: ServerOptions = {}): Promise<LocalServer> {
  throw new Error('The server is being built');
}
