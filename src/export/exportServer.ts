import { Turns } from '../foundation/turns';
import { jsonStore } from '../foundation/jsonStore';
import { phone } from '../platform/phone';
import type { Identity, Listener, SocketConnection } from '../platform/sockets';
import { generateKey } from './exportCipher';
import { type DataSource, ExportDataProvider } from './exportDataProvider';
import { buildHead, parseRequest, type StreamedResponse, toBytes } from './exportMessages';
import { ExportRouter, logExport } from './exportRouter';

const EXPORT_PORT_BASE = 49_152;
const PORTS = 16_383;
const EXPORT_LISTEN_TRIES = 8;
const EXPORT_WRITE_TIMEOUT_MS = 8000;
const LARGEST_REQUEST = 64 * 1024;
const REQUEST_WITHIN_MS = 30_000;
const IDENTITY_KEY = 'export.identity';

const failure = toBytes(
  'HTTP/1.1 500 Internal Server Error\r\nContent-Length: 20\r\nConnection: close\r\n\r\n{"error":"internal"}',
);

export interface ExportStatus {
  running: boolean;
  ip: string | null;
  /** The key for whoever stands before the phone. */
  token: string | null;
  /** The one that the user's other devices get. It opens only what leaves sealed. */
  deviceKey: string | null;
  /** What answers for them are sealed with. */
  enc: string | null;
  httpUrl: string | null;
  httpsUrl: string | null;
  httpPort: number | null;
  httpsPort: number | null;
  /** The one to open. */
  url: string | null;
  tls: boolean;
  requests: number;
  lastEvent: string | null;
}

const stopped = {
  running: false,
  ip: null,
  token: null,
  deviceKey: null,
  enc: null,
  httpUrl: null,
  httpsUrl: null,
  httpPort: null,
  httpsPort: null,
  url: null,
};

export interface StartOptions {
  accountId: string;
  userAgent: string;
  source: DataSource;
  tls?: boolean;
}

export function isIPv4(address: string | null | undefined): address is string {
  const groups = (address ?? '').trim().split('.');
  const isOne = groups.length === 4 && groups.every((group) => /^\d{1,3}$/.test(group) && Number(group) < 256);
  return isOne && groups.some((group) => Number(group) > 0);
}

export async function resolveLocalIPv4(): Promise<string | null> {
  const { ipAddress } = phone.network.state();
  if (isIPv4(ipAddress)) return ipAddress.trim();
  const ofDevice = await phone.device.ipAddress().catch(() => null);
  return isIPv4(ofDevice) ? ofDevice.trim() : null;
}

/** Made once for this installation: browsers ask only the first time. */
async function loadIdentity(): Promise<Identity> {
  const stored = await jsonStore.get<string>(IDENTITY_KEY).catch(() => null);
  if (stored) {
    try {
      return JSON.parse(await phone.secrets.reveal(stored)) as Identity;
    } catch {
      // Unreadable: a new one takes its place.
    }
  }
  const identity = await phone.sockets.makeIdentity();
  await jsonStore.set(IDENTITY_KEY, await phone.secrets.protect(JSON.stringify(identity)));
  return identity;
}

/** Lets a browser or another phone in the same network read what the account holds on this one. */
export class ExportServer {
  private servers: Listener[] = [];
  private router: ExportRouter | null = null;
  private status: ExportStatus = { ...stopped, tls: false, requests: 0, lastEvent: null };
  private listener: ((status: ExportStatus) => void) | null = null;
  /** A stop that comes while a start is under way waits for it. */
  private readonly turns = new Turns();

  isRunning(): boolean {
    return this.status.running;
  }

  getStatus(): ExportStatus {
    return { ...this.status };
  }

  /** The one listener; null removes it. */
  onStatus(listener: ((status: ExportStatus) => void) | null): void {
    this.listener = listener;
  }

  start(options: StartOptions): Promise<ExportStatus> {
    return this.turns.take('server', () => this.startNow(options));
  }

  stop(): Promise<void> {
    return this.turns.take('server', async () => this.stopNow());
  }

  private async startNow({ accountId, userAgent, source, tls = true }: StartOptions): Promise<ExportStatus> {
    if (this.status.running) return this.getStatus();
    logExport('starting export server', '· account=', accountId);
    const enc = generateKey();
    const router = new ExportRouter({ provider: new ExportDataProvider(accountId, userAgent, source), encKey: enc });
    router.onEvent = (text) => {
      this.change({ requests: this.status.requests + 1, lastEvent: text });
      logExport('request', text);
    };
    const found = await resolveLocalIPv4();
    if (!found) logExport('could not resolve a LAN IPv4 address — URL will use 0.0.0.0');
    const ip = found ?? '0.0.0.0';
    const httpPort = await this.listen(router);
    const httpsPort = tls ? await this.listenSecurely(router) : null;
    this.router = router;
    const httpUrl = `http://${ip}:${httpPort}`;
    const httpsUrl = httpsPort === null ? null : `https://${ip}:${httpsPort}`;
    this.change({
      running: true,
      ip,
      token: router.token,
      deviceKey: router.deviceKey,
      enc,
      httpUrl,
      httpsUrl,
      httpPort,
      httpsPort,
      url: httpsUrl ?? httpUrl,
      tls: httpsPort !== null,
      requests: 0,
      lastEvent: 'listening',
    });
    logExport('LISTENING · http', httpUrl, '· https', httpsUrl ?? '(none)', '· ip', ip);
    return this.getStatus();
  }

  private stopNow(): void {
    if (!this.status.running && !this.servers.length) return;
    logExport('stopping export server · served', this.status.requests, 'request(s)');
    this.router?.reset();
    this.router = null;
    for (const server of this.servers) server.close();
    this.servers = [];
    this.change({ ...stopped, lastEvent: 'stopped' });
    logExport('stopped');
  }

  private change(changed: Partial<ExportStatus>): void {
    this.status = { ...this.status, ...changed };
    this.listener?.(this.getStatus());
  }

  private async listenSecurely(router: ExportRouter): Promise<number | null> {
    try {
      return await this.listen(router, await loadIdentity());
    } catch (error) {
      logExport('https listener unavailable:', (error as Error).message);
      return null;
    }
  }

  private async listen(router: ExportRouter, identity?: Identity): Promise<number> {
    for (let attempt = 1; ; attempt++) {
      const port = EXPORT_PORT_BASE + Math.floor(Math.random() * PORTS);
      try {
        const listener = await phone.sockets.listen({
          port,
          ...(identity && { identity }),
          connected: (connection) => serve(connection, router),
          failed: ({ message }) => logExport('a listener has failed:', message),
        });
        this.servers.push(listener);
        return port;
      } catch (error) {
        const scheme = identity ? 'https' : 'http';
        logExport(scheme, 'listen attempt', attempt, 'on port', port, 'failed:', (error as Error).message);
        if (attempt >= EXPORT_LISTEN_TRIES) throw error;
      }
    }
  }
}

/** One request for each connection. */
function serve(connection: SocketConnection, router: ExportRouter): void {
  logExport('connection from', connection.address ? `${connection.address}:${connection.port}` : 'client');
  let received = new Uint8Array();
  let isTaken = false;
  const limit = phone.timers.after(REQUEST_WITHIN_MS, () => {
    if (!isTaken) connection.destroy();
  });
  connection.onClose(() => phone.timers.cancel(limit));
  connection.onData((bytes) => {
    if (isTaken) return;
    if (received.length + bytes.length > LARGEST_REQUEST) return connection.destroy();
    const all = new Uint8Array(received.length + bytes.length);
    all.set(received);
    all.set(bytes, received.length);
    received = all;
    const request = parseRequest(received);
    if ('incomplete' in request) return;
    isTaken = true;
    router.handle(request).then(
      (answer) => (answer instanceof Uint8Array ? connection.end(answer) : stream(connection, answer)),
      (error: Error) => {
        logExport('request error', error.message);
        connection.end(failure);
      },
    );
  });
}

async function stream(connection: SocketConnection, { status, headers, iterator }: StreamedResponse): Promise<void> {
  let isOpen = true;
  connection.onClose(() => {
    isOpen = false;
  });
  try {
    await write(connection, buildHead(status, headers));
    for await (const chunk of iterator) {
      if (!isOpen) return; // nobody reads any more
      await write(connection, chunk);
    }
    connection.end();
  } catch (error) {
    logExport('stream error', (error as Error).message);
    connection.destroy();
  }
}

/** A client that reads slowly holds each piece back for some seconds at most. */
function write(connection: SocketConnection, bytes: Uint8Array): Promise<void> {
  return new Promise((done) => {
    const limit = phone.timers.after(EXPORT_WRITE_TIMEOUT_MS, done);
    connection
      .write(bytes)
      .catch(() => undefined)
      .finally(() => {
        phone.timers.cancel(limit);
        done();
      });
  });
}

/** The one of this run of the app. */
export const exportServer = new ExportServer();
