import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Duplex } from 'node:stream';
import { type WebSocket, WebSocketServer } from 'ws';
import { MAX_FRAME_BYTES } from '../../src/nuvrartc/wire';
import type { RelayLog } from '../controls/RelayLog';
import { isGuest } from '../guests/guestAddress';
import type { Site } from '../http/Site';
import type { Pushes } from '../push/Pushes';
import type { Store } from '../store/Store';
import { Line } from './Line';
import type { Reception } from './requests';
import type { Device, Switchboard } from './Switchboard';

const LIFE_CHECK_MS = 30_000;
const IDLE_REQUEST_MS = 120_000;
/** With these codes a socket ends whose owner has hung up, or has closed the page. A lost line has neither. */
const LEFT = [1000, 1001];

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

  /** The app's own line, and the one that the phone keeps for it while it is closed. */
  private readonly welcomes: Record<string, (client: WebSocket) => void> = {
    '/ws': (client) => this.welcome(client),
    '/push': (client) => this.rooms.pushes.welcome(client),
  };

  constructor(
    private readonly rooms: {
      site: Site;
      reception: Reception;
      switchboard: Switchboard;
      store: Store;
      log: RelayLog;
      pushes: Pushes;
    },
  ) {
    // Uploads may take as long as they move.
    this.http.setTimeout(IDLE_REQUEST_MS);
    this.http.on('upgrade', (request: IncomingMessage, socket: Duplex, head: Buffer) => {
      const welcome = this.isDown ? undefined : this.welcomes[request.url ?? ''];
      if (welcome) this.sockets.handleUpgrade(request, socket, head, welcome);
      else socket.destroy();
    });
  }

  async open(port: number): Promise<number> {
    await new Promise<void>((opened, failed) => this.http.once('error', failed).listen(port, '127.0.0.1', opened));
    return (this.http.address() as AddressInfo).port;
  }

  cut(account?: string | null): void {
    if (!account) this.rooms.pushes.cut();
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
    client.on('close', (code) => {
      this.lines.delete(line);
      // A closed app may come back; a closed page can't.
      const hasLeft = ({ account }: Device): boolean => LEFT.includes(code) && isGuest(account);
      for (const device of line.devices.values()) switchboard.disconnect(device, hasLeft(device));
    });
  }
}
