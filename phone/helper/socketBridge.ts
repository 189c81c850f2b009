import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import type { Listener, SocketConnection } from '../../src/platform/sockets';
import { type FromHelper, packData, SOCKETS, type ToHelper, unpackData } from '../run/socketWords';
import { makeIdentity } from './certificate';
import { listenHere } from './listening';

/** Only a page of this computer may listen here, and only the one that is served here. */
function isOwnPage({ headers: { host = '', origin } }: IncomingMessage): boolean {
  const name = host.replace(/:\d+$/, '');
  const isHere = name === '127.0.0.1' || name === 'localhost' || name.endsWith('.localhost');
  return isHere && origin === `http://${host}`;
}

interface Upgrading {
  on(event: 'upgrade', taken: (request: IncomingMessage, socket: Duplex, head: Buffer) => void): unknown;
}

/** Listens for the page's phone, which can't do so itself. What the page has opened closes with it. */
export function bridgeSockets(server: Upgrading): void {
  const bridge = new WebSocketServer({ noServer: true, perMessageDeflate: false });
  server.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
    if (request.url !== SOCKETS) return; // the page's own tools have theirs
    if (!isOwnPage(request)) return void socket.destroy();
    bridge.handleUpgrade(request, socket, head, serve);
  });
}

function serve(page: WebSocket): void {
  const listeners = new Map<number, Listener>();
  const connections = new Map<number, SocketConnection>();
  let last = 0;
  const tell = (words: FromHelper): void => page.send(JSON.stringify(words));

  function connected(listener: number, connection: SocketConnection): void {
    const id = ++last;
    connections.set(id, connection);
    tell({ what: 'connected', listener, connection: id, address: connection.address, port: connection.port });
    connection.onData((bytes) => page.send(packData(id, 0, bytes)));
    connection.onClose(() => {
      connections.delete(id);
      tell({ what: 'closed', connection: id });
    });
  }

  async function obey(order: ToHelper): Promise<void> {
    if (order.what === 'identity') return tell({ what: 'identity', id: order.id, identity: makeIdentity() });
    if (order.what === 'unlisten') {
      listeners.get(order.id)?.close();
      listeners.delete(order.id);
    } else if (order.what === 'end') connections.get(order.connection)?.end();
    else if (order.what === 'destroy') connections.get(order.connection)?.destroy();
    else {
      const { id, port, identity } = order;
      try {
        const failed = ({ message }: Error): void => tell({ what: 'failed', id, message });
        const options = { port, connected: (one: SocketConnection) => connected(id, one), failed };
        listeners.set(id, await listenHere({ ...options, ...(identity && { identity }) }));
        tell({ what: 'listening', id });
        if (page.readyState !== page.OPEN) listeners.get(id)?.close();
      } catch (error) {
        tell({ what: 'refused', id, message: (error as Error).message });
      }
    }
  }

  page.on('message', (data: Buffer, isBinary) => {
    if (!isBinary) return void obey(JSON.parse(data.toString()) as ToHelper);
    const { connection, number, bytes } = unpackData(data);
    const written = (): void => tell({ what: 'written', connection, number });
    connections
      .get(connection)
      ?.write(bytes)
      .then(written, () => undefined); // it closes, and the page hears of that
  });
  page.on('close', () => {
    for (const listener of listeners.values()) listener.close();
    for (const connection of connections.values()) connection.destroy();
  });
}
