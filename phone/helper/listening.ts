import { once } from 'node:events';
import { createServer, type Server, type Socket } from 'node:net';
import { networkInterfaces } from 'node:os';
import { createServer as createSecureServer } from 'node:tls';
import type { Listener, ListenOptions, SocketConnection } from '../../src/platform/sockets';

/** Where others in the network find this computer; itself, where it has none. */
export function lanAddress(): string {
  const all = Object.values(networkInterfaces()).flatMap((addresses) => addresses ?? []);
  return all.find(({ family, internal }) => family === 'IPv4' && !internal)?.address ?? '127.0.0.1';
}

function connectionOf(socket: Socket): SocketConnection {
  socket.on('error', () => undefined); // "close" follows
  return {
    address: socket.remoteAddress ?? '',
    port: socket.remotePort ?? 0,
    onData: (heard) => void socket.on('data', heard),
    onClose: (closed) => void socket.on('close', closed),
    onError: (failed) => void socket.on('error', failed),
    write: (bytes) => new Promise((done, failed) => socket.write(bytes, (error) => (error ? failed(error) : done()))),
    end: (bytes) => void (bytes ? socket.end(bytes) : socket.end()),
    destroy: () => void socket.destroy(),
  };
}

export async function listenHere({ port, identity, connected, failed }: ListenOptions): Promise<Listener> {
  const open = new Set<Socket>();
  const taken = (socket: Socket): void => {
    open.add(socket);
    socket.once('close', () => open.delete(socket));
    connected(connectionOf(socket));
  };
  const server: Server = identity
    ? createSecureServer({ key: identity.key, cert: identity.certificate }, taken)
    : createServer(taken);
  server.listen(port, '0.0.0.0');
  await once(server, 'listening');
  server.on('error', failed);
  return {
    close() {
      server.close();
      for (const socket of open) socket.destroy();
    },
  };
}
