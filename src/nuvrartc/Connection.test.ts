// @vitest-environment node
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { cryptoPrimitives } from '../../phone/run/crypto';
import { ordinaryTimers } from '../../phone/run/timers';
import type { SocketEvents } from '../platform/network';
import { type Phone, usePhone } from '../platform/phone';
import { createConnection } from './index';
import type { Account, AccountOptions, Connection } from './types';
import {
  type EventData,
  type EventName,
  parseRequest,
  type Request,
  type RequestKind,
  type Results,
  type WireMessage,
  writeAnswer,
  writeEvent,
  writeRefusal,
} from './wire';

/** The other end of the newest socket: it says only what the test tells it to. */
class ScriptedServer {
  sockets: SocketEvents[] = [];
  requests: Request[] = [];

  openSocket = (_url: string, events: SocketEvents): { send(frame: string): void; close(): void } => {
    this.sockets.push(events);
    return {
      send: (frame) => {
        const request = parseRequest(frame);
        if (request.kind === null) throw new Error(request.error);
        this.requests.push(request);
      },
      close: () => undefined,
    };
  };

  accept(): void {
    this.sockets.at(-1)?.open?.();
  }
  drop(): void {
    this.sockets.at(-1)?.close?.({ code: 1006, reason: '' });
  }
  /** Answers the oldest open request of that kind. */
  answer<Kind extends RequestKind>(kind: Kind, results: Results[Kind]): void {
    this.say(writeAnswer(this.take(kind), results));
  }
  refuse(kind: RequestKind, reason: string): void {
    this.say(writeRefusal(this.take(kind), reason));
  }
  tell<Name extends EventName>(event: Name, data: EventData[Name]): void {
    this.say(writeEvent(event, data));
  }
  register(): void {
    this.answer('account-register', { nonce: 'n' });
    this.answer('account-register', { transfer_token: 't' });
  }
  asked(): string[] {
    return this.requests.map(({ kind }) => kind);
  }

  private take(kind: RequestKind): string {
    const place = this.requests.findIndex((request) => request.kind === kind);
    const [request] = this.requests.splice(place, place < 0 ? 0 : 1);
    if (!request) throw new Error(`Nobody asked ${kind}`);
    return request.transaction;
  }
  private say(frame: string): void {
    this.sockets.at(-1)?.message?.(frame);
  }
}

const alice: AccountOptions = { account: 'alice@alpha.test', password: 'secret', deviceId: 'a1', deviceName: 'phone' };
const hello: WireMessage = {
  message_id: 'm1',
  content_type: 'text/plain',
  content: 'hello',
  sender: { uri: 'bob@alpha.test', display_name: 'Bob' },
  receiver: alice.account,
  timestamp: '2026-01-31T12:00:00.000Z',
  type: 'normal',
  disposition_notification: ['display'],
};

let server: ScriptedServer;
let connection: Connection;
let heard: string[];

function add(options: AccountOptions = alice): Account {
  let added: Account | undefined;
  connection.addAccount(options, (error, account) => {
    if (error) throw error;
    added = account;
  });
  return added!;
}

beforeEach(async () => {
  vi.useFakeTimers();
  server = new ScriptedServer();
  heard = [];
  usePhone({
    webrtc: {},
    timers: ordinaryTimers(),
    crypto: cryptoPrimitives,
    network: { openSocket: server.openSocket },
  } as unknown as Phone);
  connection = createConnection({ server: 'ws://localhost/ws' });
  connection.on('stateChanged', (_old, state) => heard.push(state));
  await Promise.resolve();
});

afterEach(() => {
  connection.close();
  vi.useRealTimers();
});

describe('a connection', () => {
  test('tries again after 0.5 s, then ever later, and at once when asked to', () => {
    const waits: number[] = [];
    for (let tries = 1; tries <= 9; tries++) {
      server.drop();
      const lost = Date.now();
      while (server.sockets.length === tries) vi.advanceTimersToNextTimer();
      waits.push(Date.now() - lost);
    }
    expect(waits).toEqual([500, 1000, 2000, 4000, 8000, 16000, 30000, 30000, 30000]);

    server.drop();
    connection.reconnect();
    expect(connection.state).toBe('connecting');
    server.drop();
    vi.advanceTimersByTime(500);
    expect(server.sockets).toHaveLength(12);
  });

  test('gives up a socket that never opens', () => {
    vi.advanceTimersByTime(15_000);
    expect(heard).toEqual(['connecting', 'disconnected']);
  });

  test('stays closed', () => {
    server.accept();
    connection.close();
    connection.reconnect();
    vi.advanceTimersByTime(60_000);
    expect(heard).toEqual(['connecting', 'ready', 'closed']);
    expect(server.sockets).toHaveLength(1);
  });

  test('asks for a public key until it is told', () => {
    connection.on('publicKey', ({ uri, publicKey }) => heard.push(`${uri} ${publicKey}`));
    connection.lookupPublicKey('bob@alpha.test');
    server.accept();
    server.drop();
    vi.advanceTimersByTime(500);
    server.accept();
    server.requests.shift(); // went with the first socket
    server.answer('connection-lookup-public-key', { public_key: null });
    expect(heard.at(-1)).toBe('bob@alpha.test null');
  });

  test('takes "not now" for no answer about a key, and only a refusal for good for "none"', () => {
    connection.on('publicKey', ({ uri, publicKey }) => heard.push(`${uri} ${publicKey}`));
    server.accept();
    for (const _time of ['once', 'twice']) connection.lookupPublicKey('bob@alpha.test');
    expect(server.asked()).toEqual(['connection-lookup-public-key']);
    server.refuse('connection-lookup-public-key', '503 Busy');
    vi.advanceTimersByTime(5000);
    expect(heard).toEqual(['connecting', 'ready']);
    server.refuse('connection-lookup-public-key', '404 No such address');
    vi.advanceTimersByTime(5000);
    expect(heard.slice(2)).toEqual(['bob@alpha.test null']);
    expect(server.asked()).toEqual([]);
  });

  test('asks for a key ever later while the server says "not now", and at once on the next socket', () => {
    server.accept();
    connection.lookupPublicKey('bob@alpha.test');
    const refusedFor = (): number => {
      const refused = Date.now();
      server.refuse('connection-lookup-public-key', '504 Gateway timeout');
      while (server.asked().length === 0) vi.advanceTimersToNextTimer();
      return (Date.now() - refused) / 1000;
    };
    expect(Array.from({ length: 6 }, refusedFor)).toEqual([5, 10, 20, 40, 60, 60]);
    server.drop();
    server.requests = [];
    vi.advanceTimersByTime(500);
    server.accept();
    expect(server.asked()).toEqual(['connection-lookup-public-key']);
    expect(refusedFor()).toBe(5);
  });

  test('knows within its time whether the server is alive', async () => {
    server.accept();
    const answered = connection.ping(2000);
    server.answer('connection-ping', {});
    await expect(answered).resolves.toBeUndefined();

    const late = expect(connection.ping(2000)).rejects.toThrow('No answer');
    vi.advanceTimersByTime(2000);
    await late;
  });
});

describe('an account', () => {
  test('signs in for the first time in the order that the app relies on', () => {
    server.accept();
    const account = add();
    account.on('registrationStateChanged', (_old, state) => heard.push(state));
    account.setDeviceToken('token', 'android', 'a1', false, 'com.dorvane.nuvra');
    account.register();
    account.checkIfKeyExists((key) => heard.push(`key ${key}`));
    account.sendMessage('bob@alpha.test', 'early', 'text/plain');
    expect(server.asked()).toEqual(['account-register']);

    server.register();
    expect(server.asked()).toEqual(['account-set-device-token', 'account-check-if-key-exists', 'account-send-message']);
    server.answer('account-check-if-key-exists', { public_key: null });
    expect(heard).toEqual(['connecting', 'ready', 'registering', 'registered', 'key null']);
  });

  test('is registered once the connection is ready, if it was asked before', () => {
    add().register();
    expect(server.asked()).toEqual([]);
    server.accept();
    expect(server.asked()).toEqual(['account-register']);
  });

  test('goes on signing in on the next socket when it loses one', () => {
    server.accept();
    const account = add();
    account.on('registrationStateChanged', (_old, state) => heard.push(state));
    account.register();
    server.drop();
    server.requests = [];
    vi.advanceTimersByTime(500);
    server.accept();
    server.register();
    expect(heard.slice(-3)).toEqual(['ready', 'registering', 'registered']);
  });

  test('keeps its questions through refusals and lost sockets, and answers them truly', () => {
    server.accept();
    const account = add();
    account.on('registrationStateChanged', (_old, state, { reason }) => heard.push(reason ?? state));
    account.setDeviceToken('token', 'android', 'a1', false, 'com.dorvane.nuvra');
    account.checkIfKeyExists((key) => heard.push(`key ${key}`));
    account.register();
    server.refuse('account-register', '503 Busy');
    expect(heard.at(-1)).toBe('503 Busy');

    account.register();
    server.register();
    expect(server.asked()).toEqual(['account-set-device-token', 'account-check-if-key-exists']);
    server.refuse('account-check-if-key-exists', '403 Forbidden'); // that may pass, and says nothing about keys
    server.drop();
    server.requests = [];
    vi.advanceTimersByTime(500);
    server.accept();
    account.register();
    server.register();
    server.answer('account-set-device-token', {});
    vi.advanceTimersByTime(15_000); // silence is no "none" either
    server.requests.shift();
    server.answer('account-check-if-key-exists', { public_key: 'PUBLIC KEY' });
    expect(heard.at(-1)).toBe('key PUBLIC KEY');
    expect(heard).not.toContain('key null');
  });

  test('fails with 408 when the server stays silent', () => {
    server.accept();
    const account = add();
    account.on('registrationStateChanged', (_old, state, { reason }) => heard.push(`${state} ${reason}`));
    account.register();
    vi.advanceTimersByTime(15_000);
    expect(heard.at(-1)).toBe('failed 408 Request Timeout');
  });

  test('that was removed is silent; its successor takes over what is left', () => {
    server.accept();
    const first = add();
    first.on('registrationStateChanged', () => heard.push('first: registration'));
    first.on('incomingMessage', () => heard.push('first: message'));
    first.setDeviceToken('token', 'android', 'a1', false, 'com.dorvane.nuvra');
    first.register();
    first.checkIfKeyExists(() => heard.push('first: key'));
    first.sendDispositionNotification('bob@alpha.test', 'm0', new Date(), 'displayed');
    const conferences = first._confCalls;

    connection.removeAccount(first, () => heard.push('removed'));
    const second = add();
    second.on('incomingMessage', ({ content }) => heard.push(`second: ${content}`));
    second.register();
    server.answer('account-register', { nonce: 'for the first' });
    server.register();
    server.tell('incoming-message', { account: alice.account, message: hello });

    expect(heard).toEqual(['connecting', 'ready', 'removed', 'second: hello']);
    expect(server.asked()).toEqual(['account-set-device-token', 'account-send-disposition-notification']);
    expect(second._confCalls).toBe(conferences);
  });

  test('hands an unsent push token to the account of the next try, whatever its name', () => {
    server.accept();
    const typo = add({ ...alice, account: 'alcie@alpha.test' });
    typo.setDeviceToken('token', 'android', 'a1', false, 'com.dorvane.nuvra');
    typo.register();
    server.refuse('account-register', '904 Wrong account or password');
    connection.removeAccount(typo);
    server.requests = [];

    add().register();
    server.register();
    expect(server.requests).toMatchObject([{ arguments: { account: alice.account, token: 'token' } }]);
  });
});

describe('a registered account', () => {
  let account: Account;
  beforeEach(() => {
    server.accept();
    account = add();
    account.register();
    server.register();
  });

  test('tells the sender of a message in flight that the connection is lost', () => {
    const done = vi.fn(() => heard.push(`failed while ${connection.state}`));
    account.sendMessage('bob@alpha.test', 'hello', 'text/plain', { id: 'm1' }, done);
    server.drop();
    expect(heard.slice(-2)).toEqual(['disconnected', 'failed while disconnected']);
    vi.advanceTimersByTime(60_000);
    expect(done).toHaveBeenCalledExactlyOnceWith(new Error('Connection lost'));
  });

  test('refuses by itself what would cost it the socket', async () => {
    const done = vi.fn();
    account.sendMessage('bob@alpha.test', 'é'.repeat(4_200_000), 'text/plain', {}, done);
    await Promise.resolve();
    expect(done).toHaveBeenCalledWith(new Error('413 Too large'));
    expect(server.asked()).toEqual([]);
  });

  test('sends metadata as text, and follows what becomes of the message', () => {
    const message = account.sendMessage('bob@alpha.test', '<b>hi</b>', 'text/html', { metadata: { action: 'reply' } });
    expect(server.requests[0]?.arguments).toMatchObject({ content: '<b>hi</b>', metadata: '{"action":"reply"}' });
    expect(message.state).toBe('pending');
    message.on('stateChanged', (old, state) => heard.push(`${old} -> ${state}`));
    server.tell('message-state-changed', { account: alice.account, message_id: message.id, state: 'delivered' });
    expect(heard.at(-1)).toBe('pending -> delivered');
  });

  test('loads the journal page by page, and ends it also when the server fails', () => {
    account.on('syncConversations', ({ entries, more, error }) => {
      heard.push(`${entries.map(({ id }) => id).join()} ${more ? 'more' : 'end'} ${error ?? ''}`.trim());
    });
    account.syncConversations('m0', { since: '2026-01-01' });
    expect(server.requests[0]?.arguments).toMatchObject({ last_id: 'm0', since: '2026-01-01T00:00:00.000Z' });
    server.answer('account-sync-conversations', { entries: [{ ...hello, time: hello.timestamp }], next: 'page 2' });
    expect(server.requests[0]?.arguments).toMatchObject({ next: 'page 2' });
    server.drop();
    expect(heard.slice(-3)).toEqual(['m1 more', 'disconnected', 'end Connection lost']);
  });

  test('asks and says nothing more once it is removed', () => {
    account.on('syncConversations', () => heard.push('page'));
    account.syncConversations(null);
    account.checkIfKeyExists(() => heard.push('key'));
    connection.removeAccount(account);
    server.answer('account-sync-conversations', { entries: [], next: 'page 2' });
    vi.advanceTimersByTime(15_000);
    expect(server.asked()).toEqual(['account-check-if-key-exists', 'connection-remove-account']);
    expect(heard).toEqual(['connecting', 'ready']);
  });

  test('cleans HTML that comes in', () => {
    account.on('incomingMessage', ({ content }) => heard.push(content));
    const content = '<b onclick="steal()">hi</b><script>steal()</script>';
    server.tell('incoming-message', {
      account: alice.account,
      message: { ...hello, content_type: 'text/html', content },
    });
    expect(heard.at(-1)).toBe('<b>hi</b>');
  });
});
