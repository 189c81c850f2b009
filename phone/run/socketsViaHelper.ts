import type { Identity, ListenOptions, SocketConnection } from '../../src/platform/sockets';
import type { SocketGround } from './sockets';
import { type FromHelper, packData, SOCKETS, type ToHelper, unpackData } from './socketWords';

interface Waiting {
  done(answer?: unknown): void;
  failed(error: Error): void;
}

const closed = (): Error => new Error('The connection is closed');

/** One connection as the page has it. */
class Wire implements SocketConnection {
  private readonly unwritten = new Map<number, Waiting>();
  private readonly heard: ((bytes: Uint8Array) => void)[] = [];
  private readonly closings: (() => void)[] = [];
  private writes = 0;
  private isClosed = false;

  constructor(
    readonly address: string,
    readonly port: number,
    private readonly id: number,
    private readonly helper: WebSocket,
  ) {}

  onData(heard: (bytes: Uint8Array) => void): void {
    this.heard.push(heard);
  }
  onClose(closed: () => void): void {
    this.closings.push(closed);
  }
  onError(): void {} // the helper tells only that it has closed

  write(bytes: Uint8Array): Promise<void> {
    return new Promise((done, failed) => {
      if (this.isClosed) return failed(closed());
      const number = ++this.writes;
      this.unwritten.set(number, { done, failed });
      this.helper.send(packData(this.id, number, bytes));
    });
  }
  end(bytes?: Uint8Array): void {
    if (bytes?.length) void this.write(bytes).catch(() => undefined); // whoever ends it waits for nothing
    this.order('end');
  }
  destroy(): void {
    this.order('destroy');
  }

  take(bytes: Uint8Array): void {
    for (const heard of this.heard) heard(bytes);
  }
  confirm(write: number): void {
    this.unwritten.get(write)?.done();
    this.unwritten.delete(write);
  }
  close(): void {
    this.isClosed = true;
    for (const tell of this.closings) tell();
    for (const { failed } of this.unwritten.values()) failed(closed());
  }

  private order(what: 'end' | 'destroy'): void {
    this.helper.send(JSON.stringify({ what, connection: this.id } satisfies ToHelper));
  }
}

/** A page can't listen: the process that serves it does. Its socket is opened for the first listener. */
export function socketsViaHelper(): SocketGround {
  let helper: Promise<WebSocket> | null = null;
  let last = 0;
  const waiting = new Map<number, Waiting>();
  const listeners = new Map<number, ListenOptions>();
  const wires = new Map<number, Wire>();

  function hear(words: FromHelper, socket: WebSocket): void {
    if (words.what === 'connected') {
      const wire = new Wire(words.address, words.port, words.connection, socket);
      wires.set(words.connection, wire);
      listeners.get(words.listener)?.connected(wire);
    } else if (words.what === 'closed') {
      wires.get(words.connection)?.close();
      wires.delete(words.connection);
    } else if (words.what === 'written') wires.get(words.connection)?.confirm(words.number);
    else if (words.what === 'failed') listeners.get(words.id)?.failed(new Error(words.message));
    else if (words.what === 'refused') waiting.get(words.id)?.failed(new Error(words.message));
    else waiting.get(words.id)?.done(words.what === 'identity' ? words.identity : undefined);
  }

  const open = (): Promise<WebSocket> =>
    new Promise((opened, failed) => {
      const socket = new WebSocket(`ws://${location.host}${SOCKETS}`);
      socket.binaryType = 'arraybuffer';
      socket.onopen = () => opened(socket);
      socket.onclose = () => {
        helper = null;
        failed(new Error('Nothing on this computer listens for the page'));
        for (const one of waiting.values()) one.failed(new Error('The helper is gone'));
        for (const wire of wires.values()) wire.close();
        wires.clear();
        for (const { failed: tell } of listeners.values()) tell(new Error('The helper is gone'));
        listeners.clear();
      };
      socket.onmessage = ({ data }) => {
        if (typeof data === 'string') return hear(JSON.parse(data) as FromHelper, socket);
        const { connection, bytes } = unpackData(new Uint8Array(data as ArrayBuffer));
        wires.get(connection)?.take(bytes);
      };
    });

  async function ask(order: ToHelper & { id: number }): Promise<unknown> {
    const socket = await (helper ??= open());
    return new Promise((done, failed) => {
      waiting.set(order.id, { done, failed });
      socket.send(JSON.stringify(order));
    }).finally(() => waiting.delete(order.id));
  }

  return {
    makeIdentity: () => ask({ what: 'identity', id: ++last }) as Promise<Identity>,
    async listen(options) {
      const id = ++last;
      listeners.set(id, options);
      const { port, identity } = options;
      try {
        await ask({ what: 'listen', id, port, ...(identity && { identity }) });
      } catch (error) {
        listeners.delete(id);
        throw error;
      }
      return {
        close() {
          listeners.delete(id);
          void helper?.then((socket) => socket.send(JSON.stringify({ what: 'unlisten', id } satisfies ToHelper)));
        },
      };
    },
  };
}
