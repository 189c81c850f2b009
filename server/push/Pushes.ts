import { randomUUID } from 'node:crypto';
import type { WebSocket } from 'ws';
import type { Device } from '../connections/Switchboard';
import type { Disturbances } from '../controls/Disturbances';
import type { Store } from '../store/Store';
import type { Timers } from '../Timers';
import type { Addressee, PushKind, PushTokens } from './PushTokens';

/** The journal has every message anyway. */
const KEPT_MS = 30 * 24 * 60 * 60 * 1000;
/** A phone that was off for days has to look at each before it can do anything else. */
const MOST_KEPT = 100;
/** By then no phone rings any more. */
const CANCEL_KEPT_MS = 60_000;
const MAX_TOKENS = 10;

export type PushData = Record<string, string>;

/** A call or an invitation, as it rings on phones whose app is closed. */
export interface RingPush {
  event: 'incoming_session' | 'incoming_conference_request';
  /** What the callee's phones call it. */
  'session-id': string;
  'media-type': 'audio' | 'video';
  from_uri: string;
  from_display_name: string;
  to_uri: string;
  account: string;
}

interface Waiting {
  id: string;
  to: Addressee;
  data: PushData;
}

/** Brings calls and messages to phones whose app may be closed, over a line that the phones themselves keep open. */
export class Pushes {
  /** Also those that have not said yet which phone they belong to. */
  private readonly sockets = new Set<WebSocket>();
  private readonly lines = new Map<string, WebSocket>();
  /** Calls and their ends are worth nothing later: these are kept in memory, and only until a phone has taken them. */
  private calls: Waiting[] = [];
  /** By session: which phones must hear of its end. */
  private readonly rung = new Map<string, { ring: RingPush; phones: Addressee[]; asked: Set<string> }>();

  constructor(
    private readonly store: Store,
    private readonly tokens: PushTokens,
    private readonly disturbances: Disturbances,
    private readonly timers: Timers,
    /** A closed phone may not have heard yet whom another device has blocked. */
    private readonly isBlocked: (account: string, address: string) => boolean,
  ) {}

  /** A phone has come, to stay. */
  welcome(socket: WebSocket): void {
    this.sockets.add(socket);
    let own: string[] = [];
    const leave = (): void => {
      for (const token of own) if (this.lines.get(token) === socket) this.lines.delete(token);
    };
    socket.on('message', (frame: Buffer) => {
      if (socket.readyState !== socket.OPEN) return; // cut off, with frames that were here already
      const { got, tokens } = parse(frame.toString());
      if (got) this.taken(got, own);
      if (!tokens) return;
      leave();
      own = tokens;
      for (const token of own) this.lines.set(token, socket);
      for (const token of own) this.catchUp(token);
    });
    socket.on('close', () => {
      leave();
      this.sockets.delete(socket);
    });
    socket.on('error', () => undefined);
  }

  cut(): void {
    for (const socket of this.sockets) socket.terminate();
  }

  /** Whether any of the account's phones would hear of a call. */
  canRing(account: string): boolean {
    return this.tokens.of(account, 'calls').length > 0;
  }

  /** Answers the phones that it rings at, with whether each can be reached now. */
  ring(ring: RingPush, except: Pick<Device, 'account' | 'id'> | null): { deviceId: string; isThere: boolean }[] {
    const phones = this.tokens
      .of(ring.account, 'calls')
      .filter(({ account, device_id }) => account !== except?.account || device_id !== except.id);
    const woken = this.isBlocked(ring.account, ring.from_uri) ? [] : phones; // who is blocked waits like anybody else
    const asked = new Set(phones.map(({ device_id }) => device_id));
    if (except?.account === ring.account) asked.add(except.id);
    this.rung.set(ring['session-id'], { ring, phones: woken, asked });
    for (const phone of woken) this.bringCall(phone, { ...ring });
    return phones.map(({ device_id, token }) => ({ deviceId: device_id, isThere: this.lines.has(token) }));
  }

  /** From now on the phone can be woken: what rings elsewhere rings there too, once. */
  ringAlso({ account, id }: Pick<Device, 'account' | 'id'>): void {
    for (const { asked, phones, ring } of this.rung.values()) {
      if (ring.account !== account || asked.has(id) || this.isBlocked(account, ring.from_uri)) continue;
      asked.add(id);
      for (const phone of this.tokens.of(account, 'calls')) {
        if (phone.device_id !== id) continue;
        phones.push(phone);
        this.bringCall(phone, { ...ring });
      }
    }
  }

  /** Somebody has accepted or refused there: that phone needs no cancel. */
  decidedAt(session: string, { id }: Pick<Device, 'id'>): void {
    const rung = this.rung.get(session);
    if (rung) rung.phones = rung.phones.filter((phone) => phone.device_id !== id);
  }

  /** The call rings nowhere any more. */
  stopRinging(session: string): void {
    const rung = this.rung.get(session);
    if (!rung) return;
    this.rung.delete(session);
    const { account, from_uri, to_uri } = rung.ring;
    const cancel = { event: 'cancel', 'session-id': session, account, from_uri, to_uri };
    this.calls = this.calls.filter(({ data }) => data['session-id'] !== session);
    for (const phone of rung.phones) this.bringCall(phone, cancel);
  }

  /** Waits until the phone has taken it, however long that takes. */
  bringMessage(account: string, data: PushData, except: readonly string[] = []): void {
    if (this.isBlocked(account, data['from_uri'] ?? '')) return;
    for (const to of this.tokens.of(account, 'messages')) {
      if (except.includes(to.device_id)) continue;
      this.disturbances.passPush(account, () => {
        const id = randomUUID();
        this.store.run(
          'insert into pushes (id, account, device_id, at, data) values (?, ?, ?, ?, ?)',
          id,
          account,
          to.device_id,
          Date.now(),
          JSON.stringify(data),
        );
        this.send({ id, to, data });
      });
    }
  }

  /** Somebody signs out: what waits there is for nobody's eyes. */
  forget({ account, id }: Pick<Device, 'account' | 'id'>): void {
    this.store.run('delete from pushes where account = ? and device_id = ?', account, id);
    this.calls = this.calls.filter(({ to }) => to.account !== account || to.device_id !== id);
  }

  tidyUp(): void {
    this.store.run('delete from pushes where at < ?', Date.now() - KEPT_MS);
  }

  private bringCall(to: Addressee, data: PushData): void {
    this.disturbances.passPush(to.account, () => {
      const push = { id: randomUUID(), to, data };
      this.calls.push(push);
      this.send(push);
      this.timers.later(CANCEL_KEPT_MS, () => void (this.calls = this.calls.filter((one) => one !== push)));
    });
  }

  private send({ id, to, data }: Waiting): void {
    this.store.whenSafe(() => {
      const line = this.lines.get(to.token);
      if (line?.readyState === line?.OPEN) line?.send(JSON.stringify({ id, token: to.token, data }));
    });
  }

  private catchUp(token: string): void {
    const to = this.tokens.find(token);
    if (!to) return;
    const takes = (kind: PushKind): boolean => to.takes === 'all' || to.takes === kind;
    if (takes('messages'))
      for (const { id, data } of this.waitingFor(to)) this.send({ id, to, data: JSON.parse(data) });
    for (const push of this.calls) if (push.to.token === token) this.send(push);
  }

  private waitingFor({ account, device_id }: Addressee): { id: string; data: string }[] {
    this.store.run(
      `delete from pushes where account = ?1 and device_id = ?2 and rowid not in
         (select rowid from pushes where account = ?1 and device_id = ?2 order by rowid desc limit ${MOST_KEPT})`,
      account,
      device_id,
    );
    return this.store.list(
      'select id, data from pushes where account = ? and device_id = ? order by rowid',
      account,
      device_id,
    );
  }

  /** Nobody confirms what was another phone's. */
  private taken(id: string, tokens: readonly string[]): void {
    this.calls = this.calls.filter((push) => push.id !== id || !tokens.includes(push.to.token));
    for (const token of tokens) {
      const to = this.tokens.find(token);
      if (to)
        this.store.run(
          'delete from pushes where id = ? and account = ? and device_id = ?',
          id,
          to.account,
          to.device_id,
        );
    }
  }
}

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';

function parse(frame: string): { got?: string; tokens?: string[] } {
  try {
    const { got, tokens } = JSON.parse(frame) as Record<string, unknown>;
    return {
      ...(isText(got) && { got }),
      ...(Array.isArray(tokens) && { tokens: tokens.filter(isText).slice(0, MAX_TOKENS) }),
    };
  } catch {
    return {};
  }
}
