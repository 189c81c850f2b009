import { phone } from '../platform/phone';
import { channel } from './channel';
import type { ConferenceCall } from './ConferenceCall';
import { Emitter } from './Emitter';
import type { Identity } from './Identity';
import type { ParticipantEvents, ParticipantState, Participant as ParticipantType, RadioPtt } from './roomTypes';
import { plainCandidate } from './sdp';
import { utils } from './utils';
import type { PublisherRecord, RadioPttStatus } from './wire';

const log = channel('nuvrartc:Conference');

export class Participant extends Emitter<ParticipantEvents> implements ParticipantType {
  readonly id = phone.crypto.uuid();
  readonly publisherId: string;
  readonly identity: Identity;
  readonly conference: ConferenceCall;
  readonly type: string;
  state: ParticipantState | null = null;
  _pc: RTCPeerConnection | null = null;
  muted: boolean | null;
  audioLevel = 0;
  radioPtt: RadioPtt | null;
  videoPaused = false;
  #stream: MediaStream | null = null;
  /** Counts the feeds: news of an earlier one does not concern the present one. */
  #feeds = 0;
  #isLeaving = false;

  constructor(
    publisherId: string,
    identity: Identity,
    conference: ConferenceCall,
    { type, muted, radio_ptt }: Pick<PublisherRecord, 'type' | 'muted' | 'radio_ptt'> = {},
  ) {
    super();
    this.publisherId = publisherId;
    this.identity = identity;
    this.conference = conference;
    this.type = type ?? 'webrtc';
    this.muted = muted ?? null;
    this.radioPtt = received(radio_ptt);
  }

  get streams(): MediaStream[] {
    if (!this._pc) return [];
    this.#stream ??= phone.webrtc!.createStream();
    for (const { track } of this.getReceivers()) this.#stream.addTrack(track);
    return [this.#stream];
  }

  getReceivers(): RTCRtpReceiver[] {
    return this._pc?.getReceivers() ?? [];
  }

  attach(): void {
    if (this.state !== null) return;
    const feed = ++this.#feeds;
    this.#isLeaving = false;
    this._setState('progress');
    const { id, publisherId } = this;
    this.conference._sendRequest(
      { nuvrartc: 'videoroom-feed-attach', session: this.conference.id, publisher: publisherId, feed: id },
      (error) => {
        if (!error) return;
        log('Error attaching to participant %s: %s', publisherId, error);
        if (this.#feeds === feed) this._close();
      },
    );
  }

  detach(immediate = false): void {
    if (this.state === null) return;
    if (immediate) return this._close();
    const { id, publisherId } = this;
    const feed = this.#feeds;
    this.#isLeaving = true;
    this.conference._sendRequest(
      { nuvrartc: 'videoroom-feed-detach', session: this.conference.id, feed: id },
      (error) => {
        if (error) log('Error detaching to participant %s: %s', publisherId, error);
        if (this.#feeds === feed) this._close();
      },
    );
  }

  pauseVideo(): void {
    this.#showVideo(false);
  }

  resumeVideo(): void {
    this.#showVideo(true);
  }

  setMuted(value: unknown): void {
    const [old, muted] = [this.muted, Boolean(value)];
    if (muted === old) return;
    this.muted = muted;
    log('Participant %s muted: %s', this.publisherId, muted);
    this.emit('muteChanged', old, muted);
  }

  setRadioPtt(status: RadioPttStatus | null): void {
    const [old, present] = [this.radioPtt, received(status)];
    this.radioPtt = present;
    if (told(old) === told(present)) return;
    log('Participant %s radio: %s', this.publisherId, present?.state ?? 'none');
    this.emit('radioPttChanged', old, present);
  }

  setAudioLevel(value: unknown): void {
    const audioLevel = Number(value) || 0;
    if (audioLevel === this.audioLevel) return;
    this.audioLevel = audioLevel;
    this.emit('updated', { audioLevel });
  }

  async _handleOffer(offer: string): Promise<void> {
    if (this.state !== 'progress' || this._pc || this.#isLeaving) return; // nobody wants it any more
    log('Handling SDP for participant offer: %s', offer);
    const pc = phone.webrtc!.createPeerConnection(this.conference._pcConfig);
    this._pc = pc;
    void this.conference.statistics.addConnection({ pc, peerId: this.id });
    pc.addEventListener('track', ({ streams: [stream] }) => {
      if (stream) this.emit('streamAdded', stream);
      else log('Track added without stream');
    });
    pc.addEventListener('icecandidate', ({ candidate }) => this.#trickle(pc, candidate));
    try {
      await pc.setRemoteDescription({ type: 'offer', sdp: utils.mungeSdp(offer, null, true) });
      const sdp = await utils.createLocalSdp(pc, 'answer');
      if (this._pc !== pc) return;
      this.conference._sendRequest(
        { nuvrartc: 'videoroom-feed-answer', session: this.conference.id, feed: this.id, sdp },
        (error) => {
          if (error) this.#fail(pc, 'Answer error: %s', error);
        },
      );
    } catch (error) {
      this.#fail(pc, 'Error setting remote description: %s', error);
    }
  }

  _setState(state: ParticipantState | null): void {
    const old = this.state;
    this.state = state;
    log('Participant %s state change: %s -> %s', this.publisherId, old, state);
    this.emit('stateChanged', old, state);
  }

  /** The stream is emptied: in front of the next feed's tracks, a dead one would hide the living. */
  _close(): void {
    if (this.state === null) return;
    const pc = this._pc;
    this._pc = null;
    for (const track of this.#stream?.getTracks() ?? []) this.#stream!.removeTrack(track);
    if (pc) {
      log('Closing Participant RTCPeerConnection');
      for (const { track } of [...pc.getSenders(), ...pc.getReceivers()]) track?.stop();
      pc.close();
    }
    this._setState(null);
  }

  #trickle(pc: RTCPeerConnection, candidate: RTCIceCandidate | null): void {
    if (this._pc !== pc) return;
    if (!candidate) log('ICE candidate gathering finished');
    this.conference._sendRequest(
      {
        nuvrartc: 'videoroom-session-trickle',
        session: this.id,
        candidates: candidate ? [plainCandidate(candidate)] : [],
      },
      (error) => {
        if (error) this.#fail(pc, 'Trickle error: %s', error);
      },
    );
  }

  #fail(pc: RTCPeerConnection, what: string, error: unknown): void {
    log(what, error);
    if (this._pc === pc) this._close();
  }

  #showVideo(video: boolean): void {
    this.videoPaused = !video;
    this.conference._sendRequest(
      { nuvrartc: 'videoroom-session-update', session: this.id, options: { video } },
      (error) => {
        if (error) log('Error updating participant %s: %s', this.publisherId, error);
      },
    );
  }
}

const received = (status: RadioPttStatus | null | undefined): RadioPtt | null =>
  status ? { ...status, receivedAt: Date.now() } : null;

const told = (status: RadioPtt | null): string =>
  status ? [status.state, status.by, status.timeout, status.reason].join('|') : '';
