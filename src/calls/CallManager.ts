import type { PstnRules } from '../accounts/signingIn/serverConfiguration';
import { cleanDialHandle, isAnonymous } from '../foundation/addresses';
import { Belongings } from '../foundation/belongings';
import { timestampedLog } from '../foundation/log';
import type { AnyCall, Call } from '../nuvrartc/types';
import { type CallEndReason, callEndReasons, type CallScreenEvents } from '../platform/callScreen';
import { phone } from '../platform/phone';
import { callerOnCard, callKitHandle } from './callHandles';
import { isTwoPersonCall, sendsVideo } from './callKinds';
import { callScreenOptions } from './callScreenOptions';
import type { HangupReason } from './hangupReasons';
import { type DtmfMode, sendDigits } from './keypad';
import type { OutgoingConferenceOptions, OutgoingCallOptions } from './outgoingMedia';

/** A caller waits no longer than this for an answer on the phone's own screen. */
const ANSWER_WITHIN_MS = 45_000;
/** An accepted call must arrive over the connection by then, a refused one can be forgotten sooner. */
const ACCEPTED_ARRIVES_WITHIN_MS = 30_000;
const REFUSED_ARRIVES_WITHIN_MS = 20_000;
/** iOS may take the sound away once more, right after it was given back. */
const REPAIR_SOUND_AGAIN_MS = 800;

/** What an accepted call is answered with; without `video`, with what the call offers. */
export type AnswerOptions = Partial<Pick<OutgoingCallOptions, 'audio' | 'video'>>;
type Media = Pick<OutgoingCallOptions, 'audio' | 'video'>;
/** What the user chose on the phone's screen before the call itself was here. */
type EarlyDecision = 'accept' | 'reject';
interface Invitation {
  room: string;
  from: string;
  outgoingMedia: Media;
}

/** What the user does on the phone's own call screen goes to the app through these. */
export interface CallManagerHost {
  isUnmounted(): boolean;
  /** The number of the present connection, for the log. */
  getConnection(): number | null;
  respawnConnection(): void;
  getEffectivePstnRules(): PstnRules;
  getDtmfMode(): DtmfMode;
  showAlertPanel(call: AnyCall, origin: string): void;
  acceptCall(callUUID: string, options: AnswerOptions): unknown;
  rejectCall(callUUID: string): void;
  hangupCall(callUUID: string, reason: HangupReason): void;
  /** Whatever has started the app for a call is over. */
  resetStartedByPush(origin: string): void;
  toggleMute(callUUID: string, muted: boolean): void;
  _isCallMuted(callUUID: string): boolean;
  /** Whom the card of a call names. */
  _ringingName(address: string, ownName: string): string;
  /** Also of a call that is only about to be placed. */
  _idOnScreen(): string | null;
  /** The caller may still wait, but not for this phone. */
  _endRinging(callUUID: string, why: string): void;
  /** Nobody has answered an invitation. */
  timeoutCall(callUUID: string, inviter: string): void;
  startCallFromCallKeeper(request: { callUUID?: string; handle: string; video?: boolean }): void;
  callKeepStartConference(room: string, options: Partial<OutgoingConferenceOptions>): unknown;
  addHistoryEntry(address: string, callUUID: string, direction: 'received', participants: string[]): void;
}

/**
 * Keeps the phone's own call screen in step with the calls of the app. All of it goes by the call's UUID. Each way in
 * looks first what is known of the call, and notes its own decision before it acts: pushes, the connection and the user
 * may be first in any order.
 */
export class CallManager {
  /** Known over the connection, until their end has been dealt with. */
  readonly _calls = new Map<string, AnyCall>();
  /** Announced by a push, and not decided yet. */
  readonly _pushCalls = new Set<string>();
  /** With what the user has accepted them. */
  readonly _acceptedCalls = new Map<string, AnswerOptions>();
  readonly _rejectedCalls = new Set<string>();
  /** The other side has ended them. */
  readonly _cancelledCalls = new Set<string>();
  readonly _terminatedCalls = new Set<string>();
  /** Shown on the phone's screen as ringing. */
  readonly _alertedCalls = new Set<string>();
  private readonly reopenedCalls = new Set<string>();
  readonly _outgoingConnected = new Set<string>();
  readonly _incoming_conferences = new Map<string, Invitation>();
  /** Accepted invitations: the room that the user joins keeps their UUID, and their place on the phone's screen. */
  readonly _reusedPushConferences = new Set<string>();
  readonly webSocketActions = new Map<string, EarlyDecision>();
  /** True where the system leaves the ringing to the app's own notifications. */
  readonly selfManaged = phone.device.os === 'android';
  private readonly _timeouts = new Map<string, () => void>();
  private readonly owned = new Belongings();
  private readonly screen = phone.callScreen;

  constructor(private readonly host: CallManagerHost) {
    this.hear('answer', ({ callUUID }) => this.answeredOutside(callUUID));
    this.hear('end', ({ callUUID }) => this.endedOutside(callUUID));
    this.hear('muted', ({ callUUID, muted }) => host.toggleMute(callUUID, muted));
    this.hear('digits', ({ callUUID, digits }) => this.sendDTMF(callUUID, digits, host.getDtmfMode()));
    this.hear('startCall', (request) => this.startedOutside(request));
    this.hear('showIncoming', ({ callUUID }) => {
      const call = this._calls.get(callUUID);
      if (call) host.showAlertPanel(call, 'callkeep');
    });
    this.hear('audioActivated', () => phone.webrtc?.audioSession?.activated());
    this.hear('audioDeactivated', () => this.soundTaken());
    this.hear('reset', () => {
      for (const call of this._calls.values()) call.terminate();
    });
    this.hear('reachability', () => this.screen.setReachable());
    void this.setup();
    this.screen.canHoldSeveral(false);
  }

  async setup(): Promise<void> {
    try {
      await this.screen.setup(callScreenOptions());
      this.setAvailable(true);
    } catch (error) {
      timestampedLog('[call] the phone has no call screen for the app:', error);
    }
  }

  destroy(): void {
    this.owned.release();
  }

  /** With its account: none of its calls stays on the phone's screen, also of those that were only announced. */
  leave(): void {
    const known = [this._calls, this._pushCalls, this._acceptedCalls, this._incoming_conferences];
    const { remoteEnded } = callEndReasons;
    // Told in this way, the phone does not report back: the next account's manager would take that for a refusal.
    for (const callUUID of known.flatMap((calls) => [...calls.keys()])) this.screen.reportEnded(callUUID, remoteEnded);
    this.destroy();
  }

  get countCalls(): number {
    return this._calls.size;
  }

  get establishedCallCount(): number {
    return [...this._calls.values()].filter(({ state }) => state === 'established' || state === 'accepted').length;
  }

  /** Accepted, and not here yet. */
  get awaitedCalls(): string[] {
    return [...this.webSocketActions.keys()].filter((id) => this.webSocketActions.get(id) === 'accept');
  }

  setAvailable(available: boolean): void {
    this.screen.setAvailable(available);
  }

  backToForeground(): void {
    if (phone.device.os === 'android') this.screen.toForeground();
  }

  /** False for a call that is known. Offered again after the connection was lost, it is another object. */
  addWebsocketCall(call: AnyCall): boolean {
    if (this.host.isUnmounted()) return false;
    const isNew = !this._calls.has(call.id);
    this._calls.set(call.id, call);
    return isNew;
  }

  startOutgoingCall(call: AnyCall): void {
    if (!this.addWebsocketCall(call)) return;
    if (this._reusedPushConferences.has(call.id)) return this.setCurrentCallActive(call.id);
    this.showOutgoing(call);
  }

  /** iOS shows whether a call has a picture. */
  reportHasVideo(callUUID: string, hasVideo: boolean, displayName: string, address: string): void {
    if (phone.device.os !== 'ios') return;
    const { handle, name } = isAnonymous(address)
      ? callerOnCard(address, displayName)
      : { ...this.handleOf(address), name: displayName };
    this.screen.updateDisplay(callUUID, name || handle, handle, hasVideo);
  }

  setCurrentCallActive(callUUID: string): void {
    this.screen.setActive(callUUID);
    phone.modules.CallForegroundServiceModule?.startService();
    this.backToForeground();
  }

  /** On iOS the time of the call runs from here. */
  reportConnectedOutgoingCall(callUUID: string): void {
    if (phone.device.os !== 'ios') return;
    if (this._reusedPushConferences.has(callUUID) || this._outgoingConnected.has(callUUID)) return;
    this._outgoingConnected.add(callUUID);
    this.screen.reportConnected(callUUID);
  }

  /** Ends it on the phone's screen. The call itself stays known until its own end has been dealt with. */
  endCall(callUUID: string, reason?: CallEndReason): void {
    if (this.host.isUnmounted()) return;
    this._pushCalls.delete(callUUID);
    this.host.resetStartedByPush('endCall');
    if (this._cancelledCalls.has(callUUID)) return;
    if (reason === callEndReasons.remoteEnded) this._cancelledCalls.add(callUUID);
    if (reason) {
      this.screen.reportEnded(callUUID, reason);
      this.stopWaiting(callUUID);
    }
    // Before the phone reports this end back: it must not hang up a second time.
    this._terminatedCalls.add(callUUID);
    this.screen.endCall(callUUID);
  }

  /** The call is over, and nobody needs it any more; or it is held until the server offers it again. */
  forgetCall(callUUID: string): void {
    this._calls.delete(callUUID);
    this._reusedPushConferences.delete(callUUID);
    this._outgoingConnected.delete(callUUID);
    if (this._calls.size === 0) phone.modules.CallForegroundServiceModule?.stopService();
  }

  /** Somebody has pressed "Answer", however long they read what the phone asks then. */
  stopWaiting(callUUID: string): void {
    this._timeouts.get(callUUID)?.();
    this._timeouts.delete(callUUID);
  }

  /** The user accepts, on whatever screen. */
  acceptCall(callUUID: string, options: AnswerOptions = {}): void {
    const { host } = this;
    if (host.isUnmounted()) return;
    if (this._acceptedCalls.has(callUUID)) {
      timestampedLog('[call]', callUUID, 'was accepted already, connection', host.getConnection());
      return;
    }
    if (phone.device.os === 'ios') this.screen.setReachable();
    if (this._terminatedCalls.has(callUUID)) return this.endCall(callUUID);
    for (const earlier of this.awaitedCalls) this.rejectCall(earlier); // the user has chosen anew
    this._acceptedCalls.set(callUUID, options);
    this.stopWaiting(callUUID);
    this.backToForeground();
    const invitation = this._incoming_conferences.get(callUUID);
    if (invitation) this.joinRoom(callUUID, invitation, options);
    else if (this._calls.has(callUUID)) {
      const call = this._calls.get(callUUID)!;
      if (isTwoPersonCall(call)) this.showAnswered(call);
      void host.acceptCall(callUUID, options);
    } else this.acceptOnceHere(callUUID);
  }

  /** It can be answered although its card has gone, and gets another one then. */
  reopenCall(callUUID: string): void {
    if (!this._terminatedCalls.delete(callUUID)) return;
    this._acceptedCalls.delete(callUUID); // in vain: there was no microphone
    this.reopenedCalls.add(callUUID);
  }

  /** The user refuses, maybe what was accepted a moment ago and isn't here yet. */
  rejectCall(callUUID: string): void {
    if (this.host.isUnmounted() || this._rejectedCalls.has(callUUID)) return;
    this.dismissCall(callUUID);
    if (this._incoming_conferences.delete(callUUID)) return;
    const call = this._calls.get(callUUID);
    if (!call) this.rejectOnceHere(callUUID);
    else if (call.state === 'incoming') this.host.rejectCall(callUUID);
    else this.host.hangupCall(callUUID, 'user_reject_call');
  }

  /** Takes it from the phone's screen, and leaves the call itself to whoever asks. */
  dismissCall(callUUID: string): void {
    this._rejectedCalls.add(callUUID);
    this._acceptedCalls.delete(callUUID);
    this.webSocketActions.delete(callUUID);
    this._pushCalls.delete(callUUID);
    this.stopWaiting(callUUID);
    this.screen.rejectCall(callUUID);
  }

  /** Refused, withdrawn or over. */
  isDecided(callUUID: string): boolean {
    return this._rejectedCalls.has(callUUID) || this.isOver(callUUID);
  }

  setMutedCall(callUUID: string, muted = false): void {
    const call = this._calls.get(callUUID);
    if (!call) return;
    this.screen.setMuted(callUUID, muted);
    call.gate.let({ audio: !muted });
  }

  sendDTMF(callUUID: string, digits: string, mode: DtmfMode): void {
    const call = this._calls.get(callUUID);
    if (call && isTwoPersonCall(call)) sendDigits(call, digits, mode);
    else timestampedLog('[DTMF/CallManager] nobody to send digits to', callUUID);
  }

  incomingCallFromPush(callUUID: string, caller: string, displayName: string, media: 'audio' | 'video'): void {
    if (this.host.isUnmounted() || this._pushCalls.has(callUUID)) return;
    if (this.isOver(callUUID)) {
      // A push that comes late: the card that it has raised would ring without end.
      this.screen.endCall(callUUID);
      return;
    }
    this._pushCalls.add(callUUID);
    if (this._rejectedCalls.has(callUUID)) return this.endCall(callUUID, callEndReasons.unanswered);
    if (this._acceptedCalls.has(callUUID)) return;
    this.waitForAnswer(callUUID, () => {
      const isLost = !this._calls.has(callUUID) && !this._terminatedCalls.has(callUUID);
      const { failed, unanswered } = callEndReasons;
      this.endCall(callUUID, isLost || this.webSocketActions.has(callUUID) ? failed : unanswered);
      this.host._endRinging(callUUID, 'nobody answers');
    });
    this.showAlertPanel(callUUID, caller, this.host._ringingName(caller, displayName), media === 'video');
  }

  /** `silenced`: the user is not to be disturbed here, but the call goes on ringing elsewhere. */
  incomingCallFromWebSocket(call: Call, autoAccept = false, silenced = false): void {
    if (this.host.isUnmounted()) return;
    this.addWebsocketCall(call);
    const decision = this.webSocketActions.get(call.id);
    this.webSocketActions.delete(call.id);
    // Also one that the user had accepted when the connection was lost.
    const accepted = this._acceptedCalls.get(call.id);
    if (decision === 'reject' || this._rejectedCalls.has(call.id)) this.host.rejectCall(call.id);
    else if (accepted) void this.host.acceptCall(call.id, accepted);
    else if (autoAccept) this.acceptCall(call.id);
    else if (!silenced) this.showAlertPanelforCall(call);
  }

  handleConference(
    callUUID: string,
    room: string,
    inviter: string,
    _displayName: string,
    media: Media,
    _source: 'push' | 'websocket' | 'url',
  ): void {
    if (this.host.isUnmounted()) return;
    if (!this._incoming_conferences.has(callUUID))
      this._incoming_conferences.set(callUUID, { room, from: inviter, outgoingMedia: media });
    this.showAlertPanel(callUUID, room, `Conference room ${room}`, media.video);
    this.waitForAnswer(callUUID, () => {
      this.host.timeoutCall(callUUID, inviter);
      this.endCall(callUUID, callEndReasons.missed);
    });
  }

  private showAlertPanelforCall(call: Call): void {
    const { displayName, uri } = call.remoteIdentity;
    const name = this.host._ringingName(uri, displayName);
    this.showAlertPanel(call.id, uri, name, Boolean(call.mediaTypes?.video));
  }

  private showOutgoing(call: AnyCall): void {
    const { handle, handleType } = this.handleOf(call.remoteIdentity.uri);
    this.screen.startCall(call.id, handle, handle, handleType, sendsVideo(call));
    if (this.host._isCallMuted(call.id)) this.screen.setMuted(call.id, true);
  }

  /** A call without a card was answered by calling the same person: it goes on as the one that the user has begun. */
  private showAnswered(call: Call): void {
    const hasCard = phone.device.os === 'android' || this._alertedCalls.has(call.id);
    if (hasCard && !this.reopenedCalls.has(call.id)) return;
    this.showOutgoing(call);
    this.reportConnectedOutgoingCall(call.id);
  }

  /** iOS rings here. On Android the push has raised the card already. */
  private showAlertPanel(callUUID: string, address: string, displayName: string, hasVideo: boolean): void {
    if (phone.device.os !== 'ios' || this._alertedCalls.has(callUUID)) return;
    this._alertedCalls.add(callUUID);
    const { handle, handleType, name } = callerOnCard(address, displayName);
    this.screen.displayIncoming(callUUID, handle, name, handleType, hasVideo);
  }

  private joinRoom(callUUID: string, { outgoingMedia, room }: Invitation, { video }: AnswerOptions): void {
    this._reusedPushConferences.add(callUUID);
    void this.host.callKeepStartConference(room, {
      audio: true,
      video: false,
      callUUID,
      acceptedInvite: true,
      promptCamera: outgoingMedia.video || video === true,
    });
    this._incoming_conferences.delete(callUUID);
  }

  private acceptOnceHere(callUUID: string): void {
    this.host.respawnConnection();
    this.webSocketActions.set(callUUID, 'accept');
    this.owned.after(ACCEPTED_ARRIVES_WITHIN_MS, () => {
      if (this._calls.has(callUUID) || this.isDecided(callUUID)) return;
      this.webSocketActions.delete(callUUID);
      this.endCall(callUUID, callEndReasons.failed);
      this.host.hangupCall(callUUID, 'timeout');
    });
  }

  private rejectOnceHere(callUUID: string): void {
    this.webSocketActions.set(callUUID, 'reject');
    this.owned.after(REFUSED_ARRIVES_WITHIN_MS, () => {
      if (this._calls.has(callUUID)) return;
      this.webSocketActions.delete(callUUID);
      this.endCall(callUUID);
    });
  }

  private answeredOutside(callUUID: string): void {
    this._pushCalls.delete(callUUID);
    if (!this._rejectedCalls.has(callUUID)) this.acceptCall(callUUID);
  }

  private endedOutside(callUUID: string): void {
    this.stopWaiting(callUUID);
    if (this._terminatedCalls.has(callUUID)) return;
    this._pushCalls.delete(callUUID);
    const call = this._calls.get(callUUID);
    const invitation = this._incoming_conferences.get(callUUID);
    if (!call && !invitation && this.host._idOnScreen() !== callUUID) {
      if (this._acceptedCalls.has(callUUID)) this.host.hangupCall(callUUID, 'callkeep_hangup_call');
      else this.rejectCall(callUUID);
    } else if (call?.state === 'incoming') {
      this.rejectCall(callUUID); // also when it was accepted a moment ago, and the answer has not left
    } else if (invitation) {
      this.host.addHistoryEntry(invitation.room, callUUID, 'received', [invitation.from]);
      this._incoming_conferences.delete(callUUID);
    } else this.host.hangupCall(callUUID, 'callkeep_hangup_call');
  }

  /** From the phone's list of calls, a car, an assistant; or the app's own call coming back. */
  private startedOutside({ callUUID, handle, video }: CallScreenEvents['startCall']): void {
    if (!callUUID) return this.host.startCallFromCallKeeper({ handle: cleanDialHandle(handle), video });
    if (this._calls.has(callUUID) || this._terminatedCalls.has(callUUID)) return;
    this.host.startCallFromCallKeeper({ callUUID, handle, video });
  }

  /** iOS has taken the sound away. While somebody still talks, it is taken back. */
  private soundTaken(): void {
    if (this.establishedCallCount === 0) return phone.webrtc?.audioSession?.deactivated();
    const repair = (): void => {
      timestampedLog('[audio] the sound of a running call is taken back');
      phone.modules.AudioRouteModule?.reactivate?.();
      phone.webrtc?.audioSession?.activated();
    };
    repair();
    this.owned.after(REPAIR_SOUND_AGAIN_MS, () => {
      if (this.establishedCallCount > 0) repair();
    });
  }

  private isOver(callUUID: string): boolean {
    return this._cancelledCalls.has(callUUID) || this._terminatedCalls.has(callUUID);
  }

  private handleOf(address: string): ReturnType<typeof callKitHandle> {
    return callKitHandle(address, this.host.getEffectivePstnRules());
  }

  private waitForAnswer(callUUID: string, giveUp: () => void): void {
    this.stopWaiting(callUUID);
    this._timeouts.set(callUUID, this.owned.after(ANSWER_WITHIN_MS, giveUp));
  }

  /** An earlier instance that was never destroyed hears nothing any more. The phone writes UUIDs in either case. */
  private hear<Name extends keyof CallScreenEvents>(name: Name, follow: (data: CallScreenEvents[Name]) => void): void {
    this.screen.removeAllListeners(name);
    this.owned.add(
      this.screen.on(name, (data) => {
        if (!this.host.isUnmounted()) follow(withLowerCaseId(data));
      }),
    );
  }
}

const withLowerCaseId = <Data extends object>(data: Data): Data =>
  'callUUID' in data && typeof data.callUUID === 'string' ? { ...data, callUUID: data.callUUID.toLowerCase() } : data;
