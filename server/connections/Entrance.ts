import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { MAX_FRAME_BYTES } from '../../src/nuvrartc/wire';
import type { RelayLog } from '../controls/RelayLog';
import type { Site } from '../http/Site';
import type { Store } from '../store/Store';
import { Line } from './Line';
import type { Reception } from './requests';
import type { Switchboard } from './Switchboard';

const LIFE_CHECK_MS = 30_000;
const IDLE_REQUEST_MS = 120_000;

/** The port: everybody comes in here, over HTTP or to stay on a WebSocket. */
export class Entrance {
  /** Plays a server that is not there. Only the controls still answer, or nobody could end it. */
  isDown = false;
  private readonly lines = new Set<Line>();
  private readonly http = createServer({ requestTimeout: 0 }, (request, response) => {
    if (this.isDown && !request.url?.startsWith('/controls/')) {
      request.destroy();
      return;
    }
    this.rooms.site.answer(request, response).catch((error: unknown) => {
      console.error(`${request.method} ${request.url} failed:`, error);
      response.destroy();
    });
  });
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME_BYTES });
  private readonly lifeCheck = setInterval(() => {
    for (const line of this.lines) line.checkLife();
  }, LIFE_CHECK_MS);

  constructor(
    private readonly rooms: {
      site: Site;
      reception: Reception;
      switchboard: Switchboard;
      store: Store;
      log: RelayLog;
    },
  ) {
    // Uploads may take as long as they move.
    this.http.setTimeout(IDLE_REQUEST_MS);
    this.http.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
      if (this.isDown || request.url !== '/ws') socket.destroy();
      else this.sockets.handleUpgrade(request, socket, head, (client) => this.welcome(client));
    });
  }

  async open(port: number): Promise<number> {
    await new Promise<void>((opened, failed) => this.http.once('error', failed).listen(port, '127.0.0.1', opened));
    return (this.http.address() as AddressInfo).port;
  }

  cut(account?: string | null): void {
    for (const line of this.lines) {
      if (!account || line.devices.has(account)) line.cut();
    }
  }

  /** Leaves everybody without an answer, whatever they are in the middle of. */
  cutAll(): void {
    this.cut();
    this.http.closeAllConnections();
  }

  async close(): Promise<void> {
    clearInterval(this.lifeCheck);
    const closed = new Promise((done) => this.http.close(done));
    this.cutAll();
    await closed;
  }

  private welcome(client: WebSocket): void {
    const { store, log, reception, switchboard } = this.rooms;
    const line = new Line(client, store, (from, frame) => log.note('to client', from, frame));
    this.lines.add(line);
    client.on('message', (data: Buffer) => {
      const frame = data.toString();
      log.note('to server', line, frame);
      reception.take(frame, line);
    });
    // A frame that is too long or broken closes its own socket, by itself.
    client.on('error', () => {});
    client.on('close', () => {
      this.lines.delete(line);
      for (const device of line.devices.values()) switchboard.disconnect(device);
    });
  }
}
