import { Belongings } from '../../foundation/belongings';
import { USER_AGENT } from '../../foundation/deviceTexts';
import { timestampedLog } from '../../foundation/log';
import { pstnWireUriToE164 } from '../../foundation/phoneNumbers';
import type { Account, Call, CallState, CallStateData, Header, ZrtpFailure } from '../../nuvrartc/types';
import { isShown } from '../camera';
import type { CallHost } from './CallHost';
import { headersFor } from './callHeaders';
import { CallPictures } from './CallPictures';
import { dialledTarget } from './dialledTarget';
import { noteCodecs, noteUserAgent } from './peerNotes';

export interface CallStart {
  id: string;
  target: string;
  video: boolean;
  /** Nobody has to press "Start now" first. */
  atOnce: boolean;
}

export interface CallAnswer {
  video: boolean;
  /** "asked": the user has not said yet whether they want to be seen. */
  camera: 'asked' | 'shown' | 'off';
}

/** One call between two people, from the user's wish or answer to its end, whatever they look at. Screens draw it. */
export class TwoPersonCall {
  /** Null until it is placed. When it is over, it still tells how it has ended. */
  call: Call | null = null;
  readonly pictures: CallPictures;
  /** The user insists on keys that only the two phones have, there are none, and nobody has decided yet whether to go on. */
  lacksKeys = false;
  /** Why it could not be placed. */
  failure: string | null = null;

  private isSent = false;
  private owned = new Belongings();
  private readonly listeners = new Set<() => void>();

  private constructor(
    readonly host: CallHost,
    readonly id: string,
    /** Of the other side, as people write it. */
    readonly address: string,
    private isStarted: boolean,
    video: boolean,
  ) {
    this.pictures = new CallPictures(this, video);
  }

  static dialled(host: CallHost, { atOnce, id, target, video }: CallStart): TwoPersonCall {
    return new TwoPersonCall(host, id, target, atOnce, video);
  }

  static accepted(host: CallHost, call: Call, { camera, video }: CallAnswer): TwoPersonCall {
    const address = pstnWireUriToE164(call.remoteIdentity.uri, host.getEffectivePstnRules());
    const accepted = new TwoPersonCall(host, call.id, address, true, video);
    if (video && camera === 'asked') accepted.pictures.question = 'beforePicture';
    call.gate.let({ video: video && camera === 'shown' });
    accepted.take(call);
    return accepted;
  }

  /** The user may still start it, or think better of it. */
  get awaitsStart(): boolean {
    return !this.isStarted && this.isWanted;
  }

  /** The user looks at it. */
  get isInSight(): boolean {
    return this.host.currentRoute === '/call';
  }

  /** Answers a way to stop. */
  watch(changed: () => void): () => void {
    this.listeners.add(changed);
    return () => {
      this.listeners.delete(changed);
      if (this.listeners.size === 0) this.pictures.lookAway();
    };
  }

  tellChanged(): void {
    for (const listener of this.listeners) listener();
  }

  start(): void {
    this.isStarted = true;
    this.proceed();
    this.tellChanged();
  }

  /** Places or answers it, once, as soon as all is there. Whatever it may wait for asks again when it comes. */
  proceed(): void {
    const { account, connection, localMedia, registrationState } = this.host.state;
    if (!localMedia || !this.isWanted) return;
    this.pictures.startWith(localMedia);
    const isOnline = connection?.state === 'ready' && registrationState === 'registered';
    if (this.call) this.answer(this.call, localMedia);
    else if (account && isOnline && this.isStarted) this.place(account, localMedia);
  }

  /** The one that was placed, or accepted; or one that the server offers once more: it is answered anew. */
  take(call: Call): void {
    if (call === this.call) return;
    this.owned.release();
    this.owned = new Belongings();
    if (this.call) call.gate.let(this.call.gate.lets);
    this.call = call;
    this.isSent = call.state !== 'incoming';
    this.follow(call);
    noteUserAgent(call);
    this.proceed();
    this.tellChanged();
  }

  goOnWithoutKeys(): void {
    this.lacksKeys = false;
    this.tellChanged();
  }

  /** Whoever goes back before it is placed calls nobody, and an answer that the phone could not give is left to others. */
  private get isWanted(): boolean {
    return !this.isSent && this.host._idOnScreen() === this.id;
  }

  private place(account: Account, localStream: MediaStream): void {
    this.isSent = true;
    const { host, id } = this;
    const target = dialledTarget(this.address, host.getEffectivePstnRules());
    try {
      const pcConfig = { iceServers: host.state.iceServers };
      const lets = { audio: !host._isCallMuted(id), video: isShown(localStream) };
      const headers = this.headersTo(target, 'INVITE');
      this.take(account.call(target, { id, pcConfig, localStream, lets, headers }));
    } catch (error) {
      timestampedLog('[call] the call was not placed:', error);
      this.failure = 'Cannot start the call';
      host.hangupCall(id, 'connection_failed');
      this.tellChanged();
    }
  }

  private answer(call: Call, localStream: MediaStream): void {
    if (call.state !== 'incoming') return; // the caller has given up
    this.isSent = true;
    const { host, id } = this;
    const note = (...step: unknown[]): void => timestampedLog(`[call] [ui] call_id=${id}`, ...step);
    note('13 nuvrartc_answer_send connection.state=', host.state.connection?.state);
    try {
      const pcConfig = { iceServers: host.state.iceServers };
      const lets = { audio: !host._isCallMuted(id) };
      call.answer({ pcConfig, localStream, lets, headers: this.headersTo(call.remoteIdentity.uri, '200 OK') });
      note('14 nuvrartc_answer_returned');
    } catch (error) {
      note('the answer failed:', error);
      host.hangupCall(id, 'answer_failed');
    }
  }

  private headersTo(peer: string, kind: 'INVITE' | '200 OK'): Header[] {
    const { deviceId } = this.host;
    const offersZrtp = this.host.shouldAdvertiseZrtpCapability(peer, this.call);
    return headersFor(kind, { deviceId, userAgent: USER_AGENT, offersZrtp });
  }

  private follow(call: Call): void {
    const { owned } = this;
    const changed = (_before: CallState | null, state: CallState, data: CallStateData): void => {
      this.stateChanged(call, state, data);
      this.tellChanged();
    };
    const unsealed = ({ detail }: ZrtpFailure): void => {
      timestampedLog(`[call] [zrtp] call_id=${call._callId}`, 'the user decides whether to go on:', detail);
      this.lacksKeys = true;
      this.host.goBackToCall();
      this.tellChanged();
    };
    call.on('stateChanged', changed).on('zrtpMandatoryFailed', unsealed);
    owned.add(() => call.off('stateChanged', changed).off('zrtpMandatoryFailed', unsealed));
    this.pictures.follow(call, owned);
  }

  private stateChanged(call: Call, state: CallState, { headers = [] }: CallStateData): void {
    if (state === 'accepted' && headers.length > 0) call._acceptedHeaders = headers;
    if (state === 'accepted' || state === 'established') noteUserAgent(call);
    if (state === 'established') {
      noteCodecs(call);
      this.pictures.established(call);
    }
    if (state !== 'terminated') return;
    this.lacksKeys = false;
    this.owned.release();
  }
}
