import { logNegotiation } from '../quality/callLog';
import { qosStats } from '../quality/qosStats';
import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { AnyCall, Call, CallStateData } from '../nuvrartc/types';
import { sendCallCapabilities } from './callCapabilities';
import { callEnded } from './callEnding';
import { isConferenceCall, isTwoPersonCall, isVideoCall, sendsVideo } from './callKinds';
import { callsAfter } from './callsAfter';
import { watchForLoss } from './mediaLoss';

type Work = (root: Nuvra, call: AnyCall, data: CallStateData) => void;

/** What each state of a call sets off. States without an entry only make the call the current one. */
const work: ReadonlyMap<string, Work> = new Map<string, Work>([
  ['progress', callSent],
  ['ringing', otherSideRings],
  [
    'proceeding',
    (root, call, data) => {
      timestampedLog('[call]', call.id, 'proceeding', data.code === 110 ? 'Push sent to remote party' : data.code);
      otherSideRings(root);
    },
  ],
  [
    'early-media',
    (root) => {
      root.stopRingback();
      root.audioManagerStart();
      root.setProximityChosenDevice();
    },
  ],
  ['accepted', callAnswered],
  ['established', callEstablished],
]);

export const callStates = operations({
  /** What happens to the call, and what the other side says during it, is dealt with from here on. */
  _followCall(call: Call): void {
    call.enableInlineMessaging = true;
    call.on('stateChanged', this.callStateChanged);
    call.on('incomingMessage', (message) => void this.incomingMessageFromWebSocket(message));
    this._sealCall(call);
  },

  /** The one handler of every state change of every call, of two people or of a room. */
  callStateChanged(before: string | null, state: string, data: CallStateData): void {
    if (this.unmounted) return;
    const call = this.callKeeper?._calls.get(data.id);
    if (!call) return timestampedLog('[call]', data.id, before, '->', state, 'is not known to the call manager');
    timestampedLog('[call]', call.id, before, '->', state);
    if (this._isParked(call)) {
      // It is dealt with once it is answered.
      if (state !== 'terminated') return timestampedLog('[call] [swap]', call.id, 'is parked, ignoring', state);
      this._forgetParkedCall('call_swap_cancelled');
    }
    try {
      this._autodialerOnCallState(call, state);
    } catch (error) {
      timestampedLog('[autodialer] state hook threw:', error);
    }
    if (call.id === this._pushAcceptGate?.callUUID && (state === 'established' || state === 'terminated'))
      this._closePushAcceptGate(`call_state_${state}`);
    if (state === 'terminated') return callEnded(this, call, before, data);

    const { currentCall, incomingCall } = this.state;
    const isAnswered = state === 'accepted' || state === 'established';
    if (call === incomingCall && isAnswered) this.hideInternalAlertPanel('answered');
    work.get(state)?.(this, call, data);
    this.setState(callsAfter({ currentCall, incomingCall }, call, state, this._ringsElse(call.id)));
    if (currentCall && isAnswered) this.setState({ searchContacts: false });
    if (call === currentCall) this.setState({ reconnectingCall: false });
  },

  /** Without a call, about the current one. */
  isConference(given?: AnyCall | null): boolean {
    const call = given ?? this.state.currentCall;
    return call !== null && isConferenceCall(call);
  },
});

function callSent(root: Nuvra, call: AnyCall): void {
  root.resetGoToReadyTimer();
  reportVideo(root, call);
  if (!root.headsetPresent() && !root.state.userChangedAudioDevice) chooseSpeaker(root, needsSpeaker(call));
  else root._pinChosenDevice(call.id);
}

function otherSideRings(root: Nuvra): void {
  root.setProximityChosenDevice();
  root.startRingback();
}

function callAnswered(root: Nuvra, call: AnyCall): void {
  startClock(root, call);
  const isIncoming = call.direction === 'incoming';
  if (isIncoming || isConferenceCall(call)) root.callKeeper?.setCurrentCallActive(call.id);
  if (root._isCallMuted(call.id)) root.callKeeper?.setMutedCall(call.id, true); // a talk that goes on, on a new card
  if (!isIncoming && isConferenceCall(call)) root.audioManagerStart();
  if (call.id === root.state.incomingCallUUID) root.updateLoading(null, 'incoming_call');
  root.setState({ incomingCallUUID: null });
  root.resetGoToReadyTimer();
  if (!isIncoming) otherSideAnswered(root, call);
}

function callEstablished(root: Nuvra, call: AnyCall): void {
  if (isTwoPersonCall(call)) {
    qosStats.startQosLogging(call._pc, call._callId);
    logNegotiation(call);
    watchForLoss(root, call);
    sendCallCapabilities(call, root.state.defaultConferenceDomain);
  }
  logMicrophone(root);
  startClock(root, call);
  // Starting the sound forgets both.
  const { speakerPhoneEnabled, userChangedAudioDevice: isChosen } = root.state;
  root.audioManagerStart();
  root.callKeeper?.setCurrentCallActive(call.id);
  root.resetGoToReadyTimer();
  reportVideo(root, call);
  if (call.direction === 'outgoing') otherSideAnswered(root, call);
  // Where the phone's position, its fold or a headset says where the sound belongs, that counts.
  if (root.setProximityChosenDevice() || isChosen) return;
  chooseSpeaker(root, call.direction === 'outgoing' ? speakerPhoneEnabled === true : sendsVideo(call));
}

function otherSideAnswered(root: Nuvra, call: AnyCall): void {
  root.stopRingback();
  root.callKeeper?.reportConnectedOutgoingCall(call.id);
}

const startClock = (root: Nuvra, { id }: AnyCall): void =>
  root.setState(({ callsState }) => ({ callsState: { ...callsState, [id]: { startTime: new Date() } } }));

function logMicrophone({ state: { localMedia } }: Nuvra): void {
  const tracks = localMedia?.getAudioTracks() ?? [];
  const states = tracks.map(({ enabled, readyState }) => `${readyState}${enabled ? '' : ' disabled'}`);
  timestampedLog('[call] [media]', tracks.length, 'local audio tracks', ...states);
}

function reportVideo(root: Nuvra, call: AnyCall): void {
  const { displayName, uri } = call.remoteIdentity;
  root.callKeeper?.reportHasVideo(call.id, isVideoCall(call), root._ringingName(uri, displayName), uri);
}

const needsSpeaker = (call: AnyCall): boolean => isConferenceCall(call) || sendsVideo(call);
const chooseSpeaker = (root: Nuvra, on: boolean): void => (on ? root.speakerphoneOn() : root.speakerphoneOff());
