import type { AccountLine } from './AccountLine';
import { type CallDesk, type CallEvent, callDeskOf } from './CallDesk';
import { ConferenceCall } from './ConferenceCall';
import { Emitter } from './Emitter';
import { Errands } from './Errands';
import { Identity } from './Identity';
import { identityOf, journalEntryOf, messageOf } from './incoming';
import type { Server } from './Link';
import { Message } from './Message';
import { Registration } from './Registration';
import { SentMessages } from './SentMessages';
import type {
  AccountEvents,
  AccountOptions,
  ConferenceOptions,
  Account as AccountType,
  Call,
  CallLinksAnswer,
  CallLinksOperation,
  CallLinksParameters,
  CallOptions,
  Disposition,
  Done,
  RegistrationState,
  SendOptions,
  StorageAnswer,
  StoreKeyRequest,
  When,
} from './types';
import {
  type Arguments,
  type Event,
  isRoomEvent,
  type RequestKind,
  type RoomEvent,
  type RoomRequest,
  type StorageResults,
} from './wire';

type StorageDone = (error: Error | null, result?: StorageAnswer) => void;

export class Account extends Emitter<AccountEvents> implements AccountType {
  readonly id: string;
  displayName: string;
  readonly #server: Server;
  readonly #line: AccountLine;
  readonly #registration: Registration;
  readonly #sent = new SentMessages();
  readonly #keyQuestions: Errands;
  readonly #calls: CallDesk;

  constructor(id: string, options: AccountOptions & { userAgent?: string }, server: Server, line: AccountLine) {
    super();
    this.id = id;
    this.displayName = options.displayName ?? '';
    this.#server = server;
    this.#line = line;
    this.#keyQuestions = new Errands(server);
    this.#calls = callDeskOf(id, options.deviceId ?? '');
    this.#registration = new Registration(
      server,
      {
        account: id,
        password: options.password,
        displayName: () => this.displayName,
        deviceId: options.deviceId ?? '',
        deviceName: options.deviceName,
        userAgent: options.userAgent,
        calls: () => [...this.#calls.held, ...line.conferences.keys()],
      },
      (old, state, reason) => {
        this.emit('registrationStateChanged', old, state, reason === undefined ? {} : { reason });
        if (this.registrationState === 'registered') this.#open();
      },
    );
  }

  get registrationState(): RegistrationState | null {
    return this.#registration.state;
  }

  get transferToken(): string | null {
    return this.#registration.transferToken;
  }

  get _confCalls(): Map<string, ConferenceCall> {
    return this.#line.conferences;
  }

  rename(displayName: string): void {
    this.displayName = displayName;
    this.#registration.renew();
  }

  register(): void {
    this.#server.addressbook._open(this.id);
    this.#registration.begin();
  }

  unregister(): void {
    this.#calls.endAll();
    this.#calls.shut(this.#server);
    this.#server._ask('account-unregister', { account: this.id }, ignore, ignore);
    this.#registration.end();
    this.#server._unsentToken = null;
    this.#server.addressbook._empty();
    this.#line.end(new Error('Signed out'));
  }

  sendMessage(address: string, body: string, contentType: string, options: SendOptions = {}, done?: Done): Message {
    const metadata = metadataText(options.metadata);
    const message = new Message(
      {
        message_id: options.id,
        contentType,
        content: body,
        account: address,
        timestamp: dateOf(options.timestamp),
        metadata,
      },
      new Identity(this.id, this.displayName),
      'pending',
    );
    this.#sent.add(message);
    this.#ask(
      'account-send-message',
      {
        receiver: address,
        message_id: message.id,
        content_type: contentType,
        content: body,
        timestamp: message.timestamp.toISOString(),
        metadata,
        skip_journal: options.skipJournal,
        skip_disposition: options.skipDisposition,
      },
      (error) => {
        if (error) this.#sent.report(message.id, 'failed');
        done?.(error);
      },
    );
    return message;
  }

  sendDispositionNotification(address: string, id: string, timestamp: When, state: Disposition, done?: Done): void {
    this.#ask(
      'account-send-disposition-notification',
      { receiver: address, message_id: id, timestamp: dateOf(timestamp).toISOString(), state },
      done,
    );
  }

  removeMessage(message: { id: string; receiver: string }, done?: Done): void {
    this.#ask('account-remove-message', { message_id: message.id, receiver: message.receiver }, done);
  }

  removeConversation(address: string, time: When, done?: Done): void {
    this.#ask('account-remove-conversation', { contact: address, time: dateOf(time).toISOString() }, done);
  }

  markConversationRead(address: string, done?: Done): void {
    this.#ask('account-mark-conversation-read', { contact: address }, done);
  }

  /** Always ends with a page without `more`, also when the server fails: the app waits for it. */
  syncConversations(lastId: string | null, options: { since?: When | null } = {}): void {
    const since = options.since ? dateOf(options.since).toISOString() : undefined;
    this.#loadPage({ account: this.id, last_id: lastId, since });
  }

  /** Asked until the server has said it: a wrong "none" makes the app generate a second pair of keys. */
  checkIfKeyExists(answer: (key: string | null) => void): void {
    this.#keyQuestions.add(
      'account-check-if-key-exists',
      { account: this.id },
      ({ public_key }) => answer(public_key),
      () => answer(null), // who doesn't know the question publishes none; other refusals may pass
      '501',
    );
  }

  fetchPrivateKey(etag: string | null, answer: StorageDone): void {
    this.#line.ask('account-fetch-private-key', { account: this.id, etag }, storageAnswered(answer), answer);
  }

  storePrivateKey(request: StoreKeyRequest, answer: StorageDone): void {
    const values = {
      account: this.id,
      data: request.data,
      content_type: request.contentType,
      device_id: request.deviceId,
      device_name: request.deviceName,
      if_match: request.ifMatch,
      if_none_match: request.ifNoneMatch,
    };
    this.#line.ask('account-store-private-key', values, storageAnswered(answer), answer);
  }

  callLinks(
    operation: CallLinksOperation,
    { deviceId, deviceName, ...link }: CallLinksParameters & { deviceId?: string; deviceName?: string },
    done: (error: string | null, answer?: CallLinksAnswer) => void,
  ): void {
    const device = { ...(deviceId && { device_id: deviceId }), ...(deviceName && { device_name: deviceName }) };
    const given = { account: this.id, operation, ...link, ...device };
    this.#line.ask(
      'account-call-links',
      given,
      (answer) => done(null, answer),
      (error) => done(error.message),
    );
  }

  setDeviceToken(token: string, platform: string, deviceId: string, silent: boolean, appId: string): void {
    this.#server._unsentToken = { token, platform, device_id: deviceId, silent, app_id: appId };
    if (this.registrationState === 'registered') this.#sendDeviceToken();
  }

  call(target: string, options: CallOptions & { id?: string }): Call {
    return this.#calls.call(this, target, options);
  }

  joinConference(room: string, options: ConferenceOptions): ConferenceCall | null {
    const conference = new ConferenceCall(this);
    try {
      conference._initialize(room, options);
    } catch (error) {
      console.error(`${room} can't be joined:`, error);
      return null;
    }
    this._confCalls.set(conference.id, conference);
    this.emit('conferenceCall', conference);
    return conference;
  }

  _sendRequest({ nuvrartc: kind, ...values }: RoomRequest, done: Done | null): void {
    const given = { ...values, account: this.id } as Arguments[typeof kind];
    const answered = (): void => done?.(null);
    const failed = done ?? ignore;
    // Who leaves without a connection is gone: the next registration no longer names the conference.
    if (kind === 'videoroom-leave') this.#line.ask(kind, given, answered, failed);
    else this.#line.insist(kind, given, answered, failed, kind === 'videoroom-toggle-hand');
  }

  _connected(): void {
    this.#registration.connected();
  }

  _disconnected(): void {
    this.#registration.disconnected();
    this.#keyQuestions.shut();
    this.#calls.shut(this.#server);
  }

  /** From here on the object is silent. What its address still has to do or to say is its successor's. */
  _remove(): void {
    this.removeAllListeners();
    this.#keyQuestions.shut();
    this.#calls.shut(this.#server);
    if (this.registrationState !== null) {
      this.#server._ask('connection-remove-account', { account: this.id }, ignore, ignore);
    }
    this.#registration.end();
    this.#line.shut();
  }

  _received(received: Event): void {
    if (isRoomEvent(received)) return this.#hearRoom(received);
    const { event, data } = received;
    switch (event) {
      case 'incoming-message':
        this.emit('incomingMessage', messageOf(data.message));
        break;
      case 'outgoing-message':
        this.emit('outgoingMessage', messageOf(data.message));
        break;
      case 'message-state-changed':
        this.#sent.report(data.message_id, data.state);
        this.emit('messageStateChanged', data.message_id, data.state, { reason: data.reason, code: data.code });
        break;
      case 'read-conversation':
        this.emit('readConversation', data.contact);
        break;
      case 'remove-conversation':
        this.emit('removeConversation', data.contact, Date.parse(data.time));
        break;
      case 'remove-message':
        this.emit('removeMessage', {
          id: data.message_id,
          sender: identityOf(data.sender),
          receiver: data.receiver,
        });
        break;
      case 'conference-invite':
        this.emit('conferenceInvite', { id: data.id, originator: identityOf(data.originator), room: data.room });
        break;
      case 'missed-call':
        this.emit('missedCall', { originator: identityOf(data.originator) });
        break;
      case 'incoming-call':
      case 'call-state-changed':
      case 'call-update':
      case 'call-update-answered':
      case 'call-candidates':
      case 'call-message':
        this.#calls.received({ event, data } as CallEvent, this);
        break;
    }
  }

  /** After a lost connection the server repeats what may have got lost. */
  #hearRoom(event: RoomEvent): void {
    const { session, count } = event.data;
    const conference = this._confCalls.get(session);
    if (!conference && event.event === 'session-state' && event.data.reason === 'kicked')
      this.emit('removedFromConference', { id: session });
    if (!conference || count <= conference._heard) return;
    conference._heard = count;
    conference._handleEvent(event);
  }

  #open(): void {
    this.#sendDeviceToken();
    this.#keyQuestions.open();
    this.#line.open();
    this.#server.addressbook._registered(this.id);
    this.#calls.open(this.#server, this.#registration.knownCalls);
  }

  #sendDeviceToken(): void {
    const token = this.#server._unsentToken;
    if (!token) return;
    const sent = (): void => {
      if (this.#server._unsentToken === token) this.#server._unsentToken = null;
    };
    this.#server._ask('account-set-device-token', { ...token, account: this.id }, sent, ignore);
  }

  #ask<Kind extends RequestKind>(kind: Kind, values: Omit<Arguments[Kind], 'account'>, done: Done = ignore): void {
    this.#line.ask(kind, { ...values, account: this.id } as Arguments[Kind], () => done(null), done);
  }

  #loadPage(request: Arguments['account-sync-conversations']): void {
    this.#line.ask(
      'account-sync-conversations',
      request,
      ({ entries, next }) => {
        const isHeard = this.emit('syncConversations', { entries: entries.map(journalEntryOf), more: next !== null });
        if (isHeard && next !== null) this.#loadPage({ ...request, next });
      },
      (error) => this.emit('syncConversations', { entries: [], more: false, error: error.message }),
    );
  }
}

function ignore(): void {}

function storageAnswered(answer: StorageDone): (results: StorageResults) => void {
  return ({ code, data, etag, reason }) => answer(null, { code, data, etag, error: reason });
}

/** Travels as text: at the other end a record would read as none. */
function metadataText(metadata: SendOptions['metadata']): string | undefined {
  return metadata === undefined || typeof metadata === 'string' ? metadata : JSON.stringify(metadata);
}

/** Now, where the app has no usable time: better a receipt or a message with a doubtful time than none. */
function dateOf(when: When | undefined): Date {
  const date = new Date(when ?? Date.now());
  return Number.isNaN(date.getTime()) ? new Date() : date;
}
