import { phone } from '../platform/phone';
import type { CallDesk, CallEvent, CallRequest } from './CallDesk';
import { Emitter } from './Emitter';
import { Gate } from './Gate';
import { Identity } from './Identity';
import { NoAnswer } from './Link';
import { Message } from './Message';
import { directionsIn, plainCandidate } from './sdp';
import type {
  Account,
  CallEvents,
  CallOptions,
  CallStateData,
  Call as CallType,
  CallState,
  Done,
  EncryptionMode,
  Header,
  IdentityLike,
  MediaDirections,
} from './types';
import { utils } from './utils';
import type { Arguments, EventData, Results } from './wire';
import { Statistics } from './Statistics';

/** Of a server that is there and says nothing; a lost socket is noticed sooner. */
const ASK_AGAIN_MS = 2000;
const UNACCEPTABLE_MEDIA = '488 Not Acceptable Here';

interface CallFacts {
  id: string;
  direction: CallType['direction'];
  remoteIdentity: IdentityLike;
  callId: string;
  headers: Header[];
  sdp: string | null;
}

export class Call extends Emitter<CallEvents> implements CallType {
  readonly id: string;
  readonly direction: CallType['direction'];
  readonly remoteIdentity: IdentityLike;
  readonly headers: Header[];
  readonly statistics = new Statistics();
  readonly gate = new Gate();
  readonly _incomingSdp: string | null;
  state: CallState | null;
  _callId: string;
  _pc: RTCPeerConnection | null = null;
  _answerSdp: string | null = null;
  _encryptionMode?: EncryptionMode;
  readonly #desk: CallDesk;
  readonly #account: string;
  /** The first one gets the tracks of the others, so that the app finds all that is sent in one place. */
  #given: MediaStream[] = [];
  #remoteStreams: MediaStream[] = [];
  #remoteSdp: string | null;
  #isOver = false;
  #isAnswered = false;
  /** What the server has to hear, oldest first, one at a time. */
  #outbox: { send(): boolean }[] = [];
  #isSending = false;
  /** Descriptions are applied one after the other. */
  #negotiation: Promise<unknown> = Promise.resolve();
  /** The other side waits for `answerUpdate`. */
  #isAsked = false;
  /** This side has something new to offer, as soon as nothing else is being agreed on. */
  #hasNews = false;

  private constructor(desk: CallDesk, account: Account, facts: CallFacts) {
    super();
    this.id = facts.id;
    this.direction = facts.direction;
    this.remoteIdentity = facts.remoteIdentity;
    this.headers = facts.headers;
    this.state = facts.direction === 'incoming' ? 'incoming' : null;
    this._callId = facts.callId;
    this._incomingSdp = facts.sdp;
    this.#remoteSdp = facts.sdp;
    this.#desk = desk;
    this.#account = account.id;
  }

  static outgoing(desk: CallDesk, account: Account, target: string, options: CallOptions & { id?: string }): Call {
    const id = options.id ?? phone.crypto.uuid();
    const remoteIdentity = new Identity(fullAddress(target, account.id));
    const call = new Call(desk, account, {
      id,
      direction: 'outgoing',
      remoteIdentity,
      callId: '',
      headers: [],
      sdp: null,
    });
    call.gate.let(options.lets ?? {});
    call.#take(options.localStream);
    return call;
  }

  static incoming(desk: CallDesk, account: Account, caller: IdentityLike, offer: EventData['incoming-call']): Call {
    const { call: id, call_id: callId, headers, sdp } = offer;
    return new Call(desk, account, { id, direction: 'incoming', remoteIdentity: caller, callId, headers, sdp });
  }

  get remoteMediaDirections(): MediaDirections {
    return directionsIn(this.#remoteSdp);
  }

  /** Nobody has answered it yet, so a repeated offer may take its place. */
  get _isReplaceable(): boolean {
    return this.state === 'incoming' && !this.#isAnswered && !this.#isOver;
  }

  answer(options: CallOptions): void {
    if (!this._isReplaceable) throw new Error('Invalid state for answering session');
    this.#isAnswered = true;
    this.gate.let(options.lets ?? {});
    this.#take(options.localStream);
    this.#negotiate(async () => {
      const connection = this._pc ?? (await this.#meetOffer(options.pcConfig));
      this.#addTracks(connection, this.#given[0]?.getTracks() ?? []);
      await connection.setLocalDescription();
      const { sdp } = connection.localDescription!;
      this.#send('call-answer', { sdp, headers: options.headers ?? [] }, () => {
        this.#become('accepted');
        this.#establish();
      });
    });
  }

  async prewarm(configuration: RTCConfiguration): Promise<void> {
    if (!this._isReplaceable || this._pc) return;
    await this.#inTurn(async () => {
      if (this._isReplaceable && !this._pc) await this.#meetOffer(configuration);
    });
  }

  terminate(): void {
    if (this.#isOver) return;
    const isConnected = this.state === 'accepted' || this.state === 'established';
    this.#finish(true);
    // Whoever hangs up has not finished with the call when this returns.
    phone.timers.after(0, () =>
      this.#become('terminated', { reason: isConnected ? '200 OK' : '487 Request Terminated' }),
    );
  }

  addVideo({ localStream }: { localStream: MediaStream }): void {
    const connection = this.#openConnection();
    this.#take(localStream);
    this.#addTracks(connection, localStream.getVideoTracks());
    this.#hasNews = true;
    this.#negotiate(() => this.#offerNews());
  }

  answerUpdate({ localStream }: { localStream?: MediaStream }): void {
    const connection = this.#openConnection();
    if (!this.#isAsked) throw new Error('No update to answer');
    this.#isAsked = false;
    this.#take(localStream);
    this.#addTracks(connection, localStream?.getVideoTracks() ?? []);
    this.#keepWayOut(connection);
    this.#negotiate(() => this.#agree(connection));
  }

  sendMessage(body: string, contentType: string, _options: Record<string, unknown> = {}, done?: Done): void {
    const message = { message_id: phone.crypto.uuid(), content_type: contentType, content: body };
    this.#send('call-send-message', message, () => done?.(null), done);
  }

  sendDtmf(digits: string): void {
    this.#send('call-send-dtmf', { digits });
  }

  sendDtmfInfo(digit: string): boolean {
    if (this.#isOver) return false;
    this.sendDtmf(digit);
    return true;
  }

  getLocalStreams(): MediaStream[] {
    return this.#given.slice(0, 1);
  }

  getRemoteStreams(): MediaStream[] {
    return [...this.#remoteStreams];
  }

  getSenders(): RTCRtpSender[] {
    return this._pc?.getSenders() ?? [];
  }

  getReceivers(): RTCRtpReceiver[] {
    return this._pc?.getReceivers() ?? [];
  }

  _closeRTCPeerConnection(): void {
    this._pc?.close();
    this._pc = null;
  }

  /** Places an outgoing call. */
  _begin(options: CallOptions): void {
    phone.timers.after(0, () => {
      if (this.#isOver) return;
      this.#become('progress');
      this.#negotiate(async () => {
        const connection = this.#connect(options.pcConfig);
        this.#addTracks(connection, this.#given[0]?.getTracks() ?? []);
        await connection.setLocalDescription();
        const { sdp } = connection.localDescription!;
        const offer = { target: this.remoteIdentity.uri, sdp, headers: options.headers ?? [] };
        this.#send('account-call', offer, ({ call_id }) => void (this._callId = call_id));
      });
    });
  }

  /** The server can be asked again. */
  _online(): void {
    this.#isSending = false;
    this.#sendNext();
  }

  _received({ event, data }: CallEvent): void {
    if (this.#isOver) return;
    switch (event) {
      case 'call-state-changed':
        this.#follow(data);
        break;
      case 'call-candidates':
        this.#negotiate(async () => {
          for (const candidate of data.candidates) await this._pc?.addIceCandidate(candidate);
        });
        break;
      case 'call-update':
        this.#negotiate(() => this.#meetUpdate(data.sdp));
        break;
      case 'call-update-answered':
        this.#negotiate(() => this.#finishUpdate(data.sdp));
        break;
      case 'call-message':
        this.emit('incomingMessage', this.#messageOf(data));
        break;
    }
  }

  _end(reason?: string): void {
    if (this.#isOver) return;
    this.#finish(false);
    this.#become('terminated', reason === undefined ? {} : { reason });
  }

  /** Another object has taken its place. */
  _silence(): void {
    this.removeAllListeners();
    this.#isOver = true;
    this._closeRTCPeerConnection();
  }

  #follow({ state, code, reason, headers, sdp }: EventData['call-state-changed']): void {
    if (state === 'terminated') return this._end(reason);
    if (this.direction === 'incoming' || this.#isAnswered) return; // a report that was repeated
    if (state !== 'accepted' || sdp === undefined) {
      this.#become(state, code === undefined ? {} : { code });
      return;
    }
    this.#isAnswered = true;
    this._answerSdp = sdp;
    this.#negotiate(async () => {
      await this.#hear(this._pc!, { type: 'answer', sdp });
      this.#become('accepted', { headers: headers ?? [] });
      this.#establish();
    });
  }

  #become(state: CallState, data: Omit<CallStateData, 'id'> = {}): void {
    const old = this.state;
    if (state === old) return;
    this.state = state;
    this.emit('stateChanged', old, state, { ...data, id: this.id });
  }

  /** Once sound can flow. */
  #establish(): void {
    const connection = this._pc;
    const look = (): void => {
      if (this.#isOver || this.state !== 'accepted' || connection?.connectionState !== 'connected') return;
      connection.removeEventListener('connectionstatechange', look);
      this.#become('established');
    };
    connection?.addEventListener('connectionstatechange', look);
    phone.timers.after(0, look);
  }

  /** Takes responsibility for a stream: it stops with the call. */
  #take(stream: MediaStream | null | undefined): void {
    if (!stream || this.#given.includes(stream)) return;
    this.#given.push(stream);
    const [all] = this.#given as [MediaStream];
    for (const track of all.getTracks()) if (track.readyState === 'ended') all.removeTrack(track);
    for (const track of stream.getTracks()) {
      this.gate.hold(track);
      all.addTrack(track);
    }
  }

  #connect(configuration: RTCConfiguration | undefined): RTCPeerConnection {
    const connection = phone.webrtc!.createPeerConnection(configuration, { sealsFrames: true });
    this._pc = connection;
    void this.statistics.addConnection({ pc: connection, peerId: this.id });
    connection.addEventListener('icecandidate', ({ candidate }) => {
      if (candidate?.candidate) this.#send('call-candidates', { candidates: [plainCandidate(candidate)] });
    });
    connection.addEventListener('track', ({ track, streams }) => this.#receive(track, streams[0]));
    return connection;
  }

  async #meetOffer(configuration: RTCConfiguration | undefined): Promise<RTCPeerConnection> {
    const connection = this.#connect(configuration);
    try {
      await this.#hear(connection, { type: 'offer', sdp: this._incomingSdp! });
      return connection;
    } catch (error) {
      this._closeRTCPeerConnection();
      throw error;
    }
  }

  async #hear(connection: RTCPeerConnection, description: { type: 'offer' | 'answer'; sdp: string }): Promise<void> {
    const mayBeSealed = (this._encryptionMode ?? 'sdes') !== 'sdes';
    const preferred = utils.getPreferredVideoCodec();
    // H264 can't be sealed: another one goes first, also where the other side would like it best.
    const given = mayBeSealed ? utils.mungeSdp(description.sdp, 'VP9') : description.sdp;
    const video = mayBeSealed && preferred === 'H264' ? null : preferred;
    const sdp = utils.mungeSdp(given, video, false, utils.getPreferredAudioCodec());
    await connection.setRemoteDescription({ ...description, sdp });
    this.#remoteSdp = description.sdp;
  }

  /** A stream that is told again, after an interruption, goes on in the object that the app has. */
  #receive(track: MediaStreamTrack, given?: MediaStream): void {
    const known = this.#remoteStreams.find(({ id }) => !given || id === given.id);
    const stream = known ?? given ?? phone.webrtc!.createStream();
    stream.addTrack(track);
    if (known) return;
    this.#remoteStreams.push(stream);
    this.emit('streamAdded', stream);
  }

  /**
   * All under the first stream, so that the other side finds sound and picture together. A second picture would not be
   * seen: a new one takes the place that an earlier one has left, or that the other side has kept for it.
   */
  #addTracks(connection: RTCPeerConnection, tracks: MediaStreamTrack[]): void {
    const sent = connection.getSenders().map((sender) => sender.track);
    for (const track of tracks.filter((one) => !sent.includes(one))) {
      const place = connection.getTransceivers().find((one) => awaitsTrack(one, track.kind));
      if (!place) connection.addTrack(track, this.#given[0]!);
      else this.gate.exchange(place.sender, track).catch((error) => console.warn(`Call ${this.id}:`, error));
    }
  }

  /** A camera, or a shared screen, can then take its place in the answered section without asking the other side. */
  #keepWayOut(connection: RTCPeerConnection): void {
    for (const transceiver of connection.getTransceivers()) {
      if (transceiver.receiver.track.kind !== 'video' || transceiver.direction !== 'recvonly') continue;
      transceiver.direction = 'sendrecv';
      if (this.#given[0]) transceiver.sender.setStreams(this.#given[0]);
    }
  }

  #openConnection(): RTCPeerConnection {
    if (this.#isOver || !this._pc || !this.#isAnswered) throw new Error('The call is not connected');
    return this._pc;
  }

  async #offerNews(): Promise<void> {
    const connection = this.#openConnection();
    if (!this.#hasNews || this.#isAsked || connection.signalingState !== 'stable') return;
    this.#hasNews = false;
    await connection.setLocalDescription();
    const { sdp } = connection.localDescription!;
    const failed = (error: Error): void =>
      this.#negotiate(async () => {
        if (connection.signalingState === 'have-local-offer')
          await connection.setLocalDescription({ type: 'rollback' });
        this.emit('updateFailed', error);
      });
    this.#send('call-update', { sdp }, undefined, failed);
  }

  /** When both sides offer at once, the caller's offer counts; the callee has its own share in the answer. */
  async #meetUpdate(sdp: string): Promise<void> {
    const connection = this.#openConnection();
    if (this.#isAsked && sdp === this.#remoteSdp) return; // told again after a lost socket
    const isCrossing = connection.signalingState === 'have-local-offer';
    if (isCrossing && this.direction === 'outgoing') return;
    if (isCrossing) await connection.setLocalDescription({ type: 'rollback' });
    await this.#hear(connection, { type: 'offer', sdp });
    if (isCrossing || this.#hasNews) return this.#agree(connection);
    this.#isAsked = true;
    this.emit('updateRequest', { remoteMediaDirections: this.remoteMediaDirections });
  }

  async #agree(connection: RTCPeerConnection): Promise<void> {
    if (connection.signalingState !== 'have-remote-offer') return;
    await connection.setLocalDescription();
    this.#send('call-answer-update', { sdp: connection.localDescription!.sdp });
    await this.#updated(connection);
  }

  async #finishUpdate(sdp: string): Promise<void> {
    const connection = this.#openConnection();
    if (connection.signalingState !== 'have-local-offer') return;
    await this.#hear(connection, { type: 'answer', sdp });
    await this.#updated(connection);
  }

  async #updated(connection: RTCPeerConnection): Promise<void> {
    const video = connection.getTransceivers().filter(({ receiver }) => receiver.track.kind === 'video');
    this.emit('mediaUpdated', {
      hasLocalVideo: video.some(({ currentDirection, sender }) => sender.track && currentDirection?.startsWith('send')),
      hasRemoteVideo: video.some(({ currentDirection }) => currentDirection?.includes('recv')),
    });
    // What the other side's offer had no room for.
    this.#hasNews = connection.getTransceivers().some(({ mid, sender }) => mid === null && sender.track !== null);
    if (this.#hasNews) await this.#offerNews();
  }

  #messageOf({ message_id, content_type, content }: EventData['call-message']): Message {
    const record = { message_id, content_type, content, account: this.#account, timestamp: Date.now() };
    return new Message(record, new Identity(this.remoteIdentity.uri, this.remoteIdentity.displayName));
  }

  /** Steps that fail end a call that isn't connected yet; later ones only themselves. */
  #negotiate(step: () => Promise<unknown>): void {
    this.#inTurn(async () => {
      if (!this.#isOver) await step();
    }).catch((error: Error) => {
      if (this.#isOver) return;
      console.warn(`Call ${this.id}:`, error);
      if (this.state === 'established') this.emit('updateFailed', error);
      else {
        this.#finish(true);
        this.#become('terminated', { reason: UNACCEPTABLE_MEDIA });
      }
    });
  }

  #inTurn<Result>(step: () => Promise<Result>): Promise<Result> {
    const done = this.#negotiation.then(step);
    this.#negotiation = done.catch(() => undefined);
    return done;
  }

  #send<Kind extends CallRequest>(
    kind: Kind,
    values: Omit<Arguments[Kind], 'account' | 'call'>,
    answered?: (results: Results[Kind]) => void,
    failed?: (error: Error) => void,
  ): void {
    if (this.#isOver) return failed?.(new Error('The call is over'));
    const next = (): void => {
      if (this.#outbox[0] !== item) return; // answered twice, as it was asked again after a lost socket
      this.#outbox.shift();
      this.#isSending = false;
      this.#sendNext();
    };
    const send = (): boolean =>
      this.#desk.ask(
        kind,
        { ...values, call: this.id } as unknown as Omit<Arguments[Kind], 'account'>,
        (results) => {
          if (this.#isOver) return;
          answered?.(results);
          next();
        },
        (error) => {
          if (this.#isOver) return;
          // The server may have heard it: keys that were pressed once must not arrive twice.
          if (error instanceof NoAnswer && kind !== 'call-send-dtmf') return this.#sendLater();
          failed?.(error);
          if (kind === 'account-call' || kind === 'call-answer') this._end(error.message);
          next();
        },
      );
    const item = { send };
    this.#outbox.push(item);
    this.#sendNext();
  }

  #sendLater(): void {
    phone.timers.after(ASK_AGAIN_MS, () => {
      this.#isSending = false;
      this.#sendNext();
    });
  }

  #sendNext(): void {
    if (this.#isSending || this.#isOver) return;
    this.#isSending = this.#outbox[0]?.send() ?? false;
  }

  #finish(isOurs: boolean): void {
    this.#isOver = true;
    this.#outbox = [];
    this.#desk.remove(this, isOurs);
    this._closeRTCPeerConnection();
    for (const stream of this.#given) for (const track of stream.getTracks()) track.stop();
  }
}

const awaitsTrack = ({ direction, receiver, sender }: RTCRtpTransceiver, kind: string): boolean =>
  receiver.track.kind === kind && direction.startsWith('send') && sender.track?.readyState !== 'live';

/** A number or a name without a domain is meant at the own one. */
function fullAddress(target: string, own: string): string {
  const address = target.trim().replace(/^sip:/i, '').toLowerCase();
  return address.includes('@') ? address : `${address}@${own.slice(own.indexOf('@') + 1)}`;
}
