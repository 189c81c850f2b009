import type { KeyValue } from '../../src/platform/keyValue';
import type { PhoneSocket } from '../../src/platform/network';
import type { PushPayload } from '../../src/platform/push';
import type { Timers } from '../../src/platform/timers';
import type { NetworkSwitch } from '../network/NetworkSwitch';
import type { Run } from '../Run';

const KEY = 'pushTokens';
const FIRST_RETRY_MS = 1000;
const LONGEST_RETRY_MS = 30_000;

/** Whoever knows them could read along: they are drawn at random, and tell nothing of the phone. */
interface Tokens {
  /** Android has one for everything; on iOS it is for calls alone. */
  calls: string;
  messages: string;
}

interface Parts {
  url: string;
  network: NetworkSwitch;
  timers: Timers;
  memory: KeyValue;
  run: Pick<Run, 'over' | 'reportError'>;
  /** Completes when the push need not come again. */
  taken(push: PushPayload): Promise<void>;
}

/** Without hyphens: the server takes an iOS token apart at one. */
const draw = (): string => (crypto.randomUUID() + crypto.randomUUID()).replaceAll('-', '');

/** The phone's own line to whoever sends pushes, open whether the app runs or not. */
export class PushLine {
  private readonly kept: Promise<Tokens | null>;
  private drawn: Promise<Tokens> | null = null;
  private socket: PhoneSocket | null = null;
  private retryMs = FIRST_RETRY_MS;
  private retry: number | null = null;
  private isOff = false;

  constructor(private readonly parts: Parts) {
    this.kept = parts.memory.get(KEY).then((text) => (text ? (JSON.parse(text) as Tokens) : null));
    void this.kept.then((tokens) => tokens && this.connect(tokens));
  }

  /** Before an app has asked for them, nobody can send anything, and no line is needed. */
  tokens(): Promise<Tokens> {
    this.drawn ??= this.kept.then(async (kept) => {
      if (kept) return kept;
      const tokens = { calls: draw(), messages: draw() };
      await this.parts.memory.set(KEY, JSON.stringify(tokens));
      this.connect(tokens);
      return tokens;
    });
    return this.drawn;
  }

  /** The network is back: nobody waits for the next try. */
  connectNow(): void {
    if (this.retry === null) return;
    this.parts.timers.cancel(this.retry);
    this.retryMs = FIRST_RETRY_MS;
    void this.tokens().then((tokens) => this.connect(tokens));
  }

  switchOff(): void {
    this.isOff = true;
    this.parts.timers.cancel(this.retry);
    this.socket?.close();
  }

  private connect(tokens: Tokens): void {
    if (this.isOff) return;
    this.retry = null;
    const socket = this.parts.network.openSocket(
      this.parts.url,
      {
        open: () => {
          this.retryMs = FIRST_RETRY_MS;
          socket.send(JSON.stringify({ tokens: Object.values(tokens) }));
        },
        message: (frame) => this.take(frame, socket),
        close: () => {
          this.socket = null;
          if (this.isOff) return;
          this.retry = this.parts.timers.after(this.retryMs, () => this.connect(tokens));
          this.retryMs = Math.min(this.retryMs * 2, LONGEST_RETRY_MS);
        },
      },
      this.parts.run,
    );
    this.socket = socket;
  }

  private take(frame: string, socket: PhoneSocket): void {
    const { data, id } = JSON.parse(frame) as { id: string; data: PushPayload };
    // Until then the server would send it again.
    void this.parts.taken(data).then(() => {
      if (this.socket === socket) socket.send(JSON.stringify({ got: id }));
    });
  }
}
