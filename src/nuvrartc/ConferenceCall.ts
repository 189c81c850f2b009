import { phone } from '../platform/phone';
import { channel } from './channel';
import { Gate } from './Gate';
import { Identity } from './Identity';
import { PublishedTracks } from './PublishedTracks';
import { Room } from './Room';
import type { ConferenceCall as ConferenceCallType, ConferenceOptions } from './roomTypes';
import { plainCandidate } from './sdp';
import type { Account, CallState, Done } from './types';
import { utils } from './utils';
import type { EventData, RoomEvent, RoomRequest } from './wire';
import { Statistics } from './Statistics';

/** Joining takes the server longer than the first invitations should wait. */
const INVITE_AFTER_MS = 50;
const LEAVE_WITHIN_MS = 500;

const log = channel('nuvrartc:Conference');

/** What a conference needs of the account that joins. */
export interface JoiningAccount extends Account {
  _sendRequest(request: RoomRequest, done: Done | null): void;
}

export class ConferenceCall extends Room implements ConferenceCallType {
  readonly account: JoiningAccount;
  readonly direction = 'outgoing';
  readonly localIdentity: Identity;
  readonly statistics = new Statistics();
  readonly gate = new Gate();
  remoteIdentity = new Identity('');
  state: CallState | null = null;
  supportsAudio = true;
  supportsVideo = true;
  _pc: RTCPeerConnection | null = null;
  _pcConfig: RTCConfiguration = { iceServers: [] };
  /** How many events of the server this has seen. */
  _heard = 0;
  readonly #tracks = new PublishedTracks(() => this.getSenders());
  #id: string | null = null;
  #invitees: string[] = [];
  #isSettingUp = false;
  /** The state before an "established" that came too early. */
  #early: { before: CallState | null } | null = null;

  constructor(account: JoiningAccount) {
    super();
    this.account = account;
    this.localIdentity = new Identity(account.id, account.displayName);
  }

  /** Set by whoever joins. */
  get id(): string {
    return this.#id!;
  }

  get sharingScreen(): boolean {
    return this.#tracks.sharesScreen;
  }

  protected get _self(): this {
    return this;
  }

  terminate(): void {
    if (this._isTerminated) return;
    log('Terminating conference');
    // Or they would go on sending what the others say.
    for (const radio of this._keyedRadios) this.radioPtt(radio, 'release');
    this._sendRequest({ nuvrartc: 'videoroom-leave', session: this.id }, (error) => {
      if (!error) return;
      log('Error terminating conference: %s', error);
      this.#terminateHere(error);
    });
    phone.timers.after(LEAVE_WITHIN_MS, () => {
      if (this._isTerminated) return;
      log('Timeout terminating call');
      this.#terminateHere('');
    });
  }

  getLocalStreams(): MediaStream[] {
    return this._pc ? [this.#tracks.gather()] : [];
  }

  getRemoteStreams(): MediaStream[] {
    return this.participants.flatMap((participant) => participant.streams);
  }

  getSenders(): RTCRtpSender[] {
    return this._pc?.getSenders() ?? [];
  }

  getReceivers(): RTCRtpReceiver[] {
    return this.participants.flatMap((participant) => participant.getReceivers());
  }

  scaleLocalTrack(track: MediaStreamTrack | MediaStream, factor: number): void {
    this.#tracks.scale(track, factor);
  }

  replaceTrack(
    old: MediaStreamTrack | null,
    track: MediaStreamTrack | null,
    keepOld = false,
    done?: (replaced: true) => void,
  ): void {
    if (track) this.gate.hold(track);
    this.#tracks.replace(old, track, keepOld, done);
  }

  startScreensharing(screen: MediaStreamTrack): void {
    this.gate.freeScreen(screen);
    this.#tracks.showScreen(screen);
  }

  stopScreensharing(): void {
    this.#tracks.hideScreen();
  }

  _initialize(room: string, options: ConferenceOptions): void {
    if (this.#id !== null) throw new Error('Already initialized');
    if (!room.includes('@')) throw new Error('Invalid URI');
    if (!options.localStream) throw new Error('Missing localStream');
    this.#id = options.id ?? phone.crypto.uuid();
    this.remoteIdentity = new Identity(room);
    this._pcConfig = options.pcConfig ?? { iceServers: [] };
    this.#invitees = options.initialParticipants ?? [];

    const pc = phone.webrtc!.createPeerConnection(this._pcConfig);
    this._pc = pc;
    void this.statistics.addConnection({ pc, peerId: this.#id });
    pc.addEventListener('icecandidate', ({ candidate }) => this.#trickle(candidate));
    this.gate.let(options.lets ?? {});
    for (const track of options.localStream.getTracks()) {
      this.gate.hold(track);
      pc.addTrack(track, options.localStream);
    }
    this.emit('localStreamAdded', options.localStream);
    void this.#join(pc, room, options);
  }

  _sendRequest(request: RoomRequest, done: Done | null): void {
    this.account._sendRequest(request, done);
  }

  _handleEvent(event: RoomEvent): void {
    if (this._isTerminated) return;
    if (event.event === 'session-state') this.#become(event.data);
    else this._handleRoomEvent(event);
  }

  async #join(pc: RTCPeerConnection, uri: string, { audio, video, offerOptions }: ConferenceOptions): Promise<void> {
    const { mandatory: _old, ...wishes } = (offerOptions ?? {}) as RTCOfferOptions & { mandatory?: unknown };
    const asked = { ...wishes, offerToReceiveAudio: false, offerToReceiveVideo: false };
    log('Offer options: %o', asked);
    let sdp: string;
    try {
      sdp = await utils.createLocalSdp(pc, 'offer', asked);
    } catch (error) {
      log('Error reason: %s', error);
      return this.#terminateHere(error);
    }
    if (this._isTerminated) return;
    const { id: session, account } = this;
    this._sendRequest({ nuvrartc: 'videoroom-join', account: account.id, session, uri, sdp, audio, video }, (error) => {
      if (error) this.#terminateHere(error);
    });
  }

  #trickle(candidate: RTCIceCandidate | null): void {
    if (this._isTerminated) return;
    if (!candidate) log('ICE candidate gathering finished');
    this._sendRequest(
      {
        nuvrartc: 'videoroom-session-trickle',
        session: this.id,
        candidates: candidate ? [plainCandidate(candidate)] : [],
      },
      (error) => {
        if (!error) return;
        log('Trickle error: %s', error);
        this.#terminateHere(error);
      },
    );
  }

  #become(data: EventData['session-state']): void {
    const before = this.state;
    const state = data.state as CallState; // others are passed on as they are
    this.state = state;
    if (state === 'established' && this.#isSettingUp) {
      log('established but SETUP IN PROGRESS');
      this.#early = { before };
      return;
    }
    if (state === 'accepted' && data.duration !== undefined) this.emit('conferenceDuration', data.duration);
    if (state === 'terminated') {
      // First, so that whoever hears of it can still see who was there.
      this.emit('stateChanged', before, state, { reason: data.reason ?? '', id: this.id });
      return this.#end();
    }
    this.emit('stateChanged', before, state, { id: this.id });
    if (state === 'accepted') void this.#accepted(data);
  }

  async #accepted({ sdp = '', audio, video }: EventData['session-state']): Promise<void> {
    this.#isSettingUp = true;
    this.supportsAudio = audio ?? this.supportsAudio;
    this.supportsVideo = video ?? this.supportsVideo;
    try {
      await this._pc?.setRemoteDescription({ type: 'answer', sdp: utils.mungeSdp(sdp) });
    } catch (error) {
      log('Error processing conference accept: %s', error);
      this.#isSettingUp = false;
      return this.terminate();
    }
    this.#isSettingUp = false;
    if (this._isTerminated) return;
    const early = this.#early;
    this.#early = null;
    if (early) this.emit('stateChanged', early.before, 'established', { id: this.id });
    log('Conference accepted');
    if (this.#invitees.length > 0) {
      phone.timers.after(INVITE_AFTER_MS, () => this.inviteParticipants(this.#invitees));
    }
  }

  #terminateHere(reason: unknown): void {
    if (this._isTerminated) return;
    const text = reason instanceof Error ? reason.message : String(reason);
    log('Local terminate, reason: %s', text);
    const before = this.state;
    this.#end();
    this.emit('stateChanged', before, 'terminated', { reason: text, id: this.id });
  }

  #end(): void {
    this._isTerminated = true;
    this.account._confCalls.delete(this.id);
    this.#close();
  }

  #close(): void {
    log('Closing RTCPeerConnection');
    const pc = this._pc;
    if (pc) {
      this.#tracks.stop();
      for (const { track } of pc.getReceivers()) track.stop();
      pc.close();
      this._pc = null;
    }
    const { participants } = this;
    this._participants.clear();
    for (const participant of participants) participant._close();
  }
}
