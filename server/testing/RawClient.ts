import { randomUUID } from 'node:crypto';
import { expect } from 'vitest';
import { WebSocket } from 'ws';
import {
  type Arguments,
  type Event,
  type EventData,
  type EventName,
  loginResponse,
  parseServerFrame,
  passwordHash,
  readResults,
  type RequestKind,
  type Results,
  writeRequest,
} from '../../src/nuvrartc/wire';
import { md5 } from '../accounts/digest';
import type { LocalServer } from '../LocalServer';

/** Speaks the wire with nothing between, and remembers all it hears. */
export class RawClient {
  readonly events: Event[] = [];
  /** Whatever came, in order: names of events, "answer" for answers. */
  readonly heard: string[] = [];
  transferToken = '';
  private readonly answers = new Map<string, (frame: string) => void>();

  private constructor(
    readonly account: string,
    readonly socket: WebSocket,
  ) {
    socket.on('message', (data: Buffer) => this.take(data.toString()));
    socket.on('error', () => {});
  }

  static async connect(server: Pick<LocalServer, 'wsServer'>, name = 'nobody'): Promise<RawClient> {
    const socket = new WebSocket(server.wsServer);
    await new Promise((opened, failed) => socket.once('open', opened).once('error', failed));
    return new RawClient(name.includes('@') ? name : `${name}@alpha.test`, socket);
  }

  /** Connects and registers; the password is the one that tests give everybody. */
  static async signIn(server: Pick<LocalServer, 'wsServer'>, name: string, device = 'phone'): Promise<RawClient> {
    const client = await RawClient.connect(server, name);
    await client.register('secret', device);
    return client;
  }

  /** `calls`: those that the client still knows of. */
  async register(password: string, device_id = 'phone', calls?: string[]): Promise<void> {
    const { account } = this;
    const who = {
      account,
      display_name: account.split('@')[0] ?? '',
      device_id,
      device_name: `Nuvra on ${device_id}`,
      calls,
    };
    const { nonce = '' } = await this.ask('account-register', who);
    const clientNonce = randomUUID();
    const proof = { account, passwordHash: passwordHash(md5, account, password), nonce, clientNonce };
    const login = { nonce, client_nonce: clientNonce, response: loginResponse(md5, proof) };
    this.transferToken = (await this.ask('account-register', { ...who, login })).transfer_token ?? '';
  }

  async ask<Kind extends RequestKind>(kind: Kind, values: Arguments[Kind]): Promise<Results[Kind]> {
    const transaction = randomUUID();
    const answered = new Promise<string>((answer) => this.answers.set(transaction, answer));
    this.socket.send(writeRequest(kind, transaction, values));
    const answer = parseServerFrame(await answered);
    if (answer?.event !== null) throw new Error('The answer is none');
    if (answer.error !== null) throw new Error(answer.error);
    return readResults(kind, answer);
  }

  /** Answers the message's id. */
  async say(to: string, content: string, more: Partial<Arguments['account-send-message']> = {}): Promise<string> {
    const message_id = more.message_id ?? randomUUID();
    await this.ask('account-send-message', {
      account: this.account,
      receiver: to.includes('@') ? to : `${to}@alpha.test`,
      message_id,
      content_type: 'text/plain',
      content,
      timestamp: new Date().toISOString(),
      ...more,
    });
    return message_id;
  }

  /** All pages of the journal. */
  async sync(last_id: string | null = null, since?: string): Promise<Results['account-sync-conversations']['entries']> {
    const entries = [];
    let next: string | null | undefined;
    do {
      const page = await this.ask('account-sync-conversations', {
        account: this.account,
        last_id,
        since,
        next: next ?? undefined,
      });
      entries.push(...page.entries);
      next = page.next;
    } while (next !== null);
    return entries;
  }

  of<Name extends EventName>(name: Name): EventData[Name][] {
    return this.events.filter((one) => one.event === name).map((one) => one.data as EventData[Name]);
  }

  async hears<Name extends EventName>(name: Name, count = 1): Promise<EventData[Name][]> {
    await expect.poll(() => this.of(name).length, { interval: 5 }).toBe(count);
    return this.of(name);
  }

  /** All that the server sent to this client before it answered this is here now. */
  async settle(): Promise<void> {
    await this.ask('connection-ping', {});
  }

  /** The code that the socket was closed with. */
  async closed(): Promise<number> {
    return new Promise((done) => this.socket.once('close', done));
  }

  private take(frame: string): void {
    const parsed = parseServerFrame(frame);
    if (!parsed) throw new Error(`Not of the wire: ${frame.slice(0, 200)}`);
    if (parsed.event === null) {
      this.heard.push('answer');
      this.answers.get(parsed.transaction)?.(frame);
    } else {
      this.heard.push(parsed.event);
      this.events.push(parsed);
    }
  }
}
