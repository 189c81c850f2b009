import { memoryGround } from '../phone/memory/memoryGround';
import type { PhoneBody } from '../phone/PhoneBody';
import type { PhoneOptions } from '../phone/PhoneOptions';
import type { PhoneView } from '../phone/PhoneView';
import type { Value } from '../src/platform/database';
import type { PushPayload } from '../src/platform/push';
import { leaveSignedIn } from './kit/leaveSignedIn';
import { memoryPhone, type RunOfApp, startRun } from './memoryPhone';

const BOB = 'bob@alpha.test';
const ALICE = 'alice@alpha.test';
const events = ['IncomingCallPrep', 'IncomingCallAction', 'notificationTapped', 'NuvraPushTapped', 'nuvraAutoAnswered'];

/** Bob's phone with its app closed. What the server would push comes from whoever holds this. */
export class PushedPhone {
  /** Once the phone has started the app. */
  run: RunOfApp | null = null;
  /** What the app has heard of the phone. */
  readonly heard: [name: string, event: unknown][] = [];
  private readonly waiting = new Map<string, () => void>();
  private readonly socket = {
    send: (frame: string) => this.waiting.get((JSON.parse(frame) as { got: string }).got)?.(),
    close: () => undefined,
  } as Partial<WebSocket>;
  readonly body: PhoneBody;

  private constructor(options: Partial<PhoneOptions>) {
    const ground = { ...memoryGround(), openWebSocket: () => this.socket as WebSocket };
    this.body = memoryPhone('bob', { launch: () => this.start(), ...options }, ground);
  }

  static async of(options: Partial<PhoneOptions> = {}): Promise<PushedPhone> {
    const phone = new PushedPhone(options);
    await leaveSignedIn(phone.body, 'bob');
    const { end, phone: platform } = startRun(phone.body);
    await platform.push.getToken();
    end();
    return phone;
  }

  get view(): PhoneView {
    return this.body.controls.view();
  }

  start(): void {
    this.run = startRun(this.body);
    for (const name of events) this.run.phone.events.on(name, (event) => this.heard.push([name, event]));
  }

  /** Changes what the app has left on the phone. */
  async store(sql: string, ...values: Value[]): Promise<void> {
    const { end, phone } = startRun(this.body);
    await (await phone.databases.open('nuvra.db')).executeSql(sql, values);
    end();
  }

  know(name: string, address: string, tags: string, furtherAddress = ''): Promise<void> {
    return this.store(
      `insert into contacts (account, contact_id, uri, uris, name, tags, local_properties) values (?, ?, ?, ?, ?, ?, ?)`,
      BOB,
      name,
      address,
      [address, furtherAddress].filter(Boolean).join(','),
      name,
      tags,
      '{"autoanswer":false}',
    );
  }

  /** Completes once the phone has taken it. */
  push(data: PushPayload): Promise<void> {
    const id = crypto.randomUUID();
    const taken = new Promise<void>((done) => this.waiting.set(id, done));
    this.socket.onmessage!.call(this.socket as WebSocket, { data: JSON.stringify({ id, data }) } as MessageEvent);
    return taken;
  }

  call(from = ALICE, more: PushPayload = {}): Promise<void> {
    return this.push({
      event: 'incoming_session',
      'session-id': 'u1',
      'media-type': 'audio',
      from_uri: from,
      from_display_name: 'Somebody',
      to_uri: BOB,
      account: BOB,
      ...more,
    });
  }

  write(from = ALICE, message_id = 'm1'): Promise<void> {
    const content = { content: 'hello', content_type: 'text/plain' };
    return this.push({ event: 'message', from_uri: from, message_id, account: BOB, to_uri: BOB, ...content });
  }

  /** What somebody who looks at the phone sees and hears of a call. */
  get outcome(): string {
    const [card] = this.view.calls;
    const [notice] = this.view.notifications;
    if (card) return `${card.name} rings${this.view.callTone ? '' : ' silently'}`;
    return notice ? `${notice.title}, ${notice.body}` : 'nothing';
  }
}
