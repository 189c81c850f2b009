import { Component, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { isShown } from '../../calls/camera';
import { Belongings } from '../../foundation/belongings';
import { timestampedLog } from '../../foundation/log';
import type { ConferenceCall } from '../../nuvrartc/types';
import { LocalMedia } from '../call/LocalMedia';
import { ConferenceBox } from './ConferenceBox';
import { JoinWait } from './JoinWait';
import type { ConferenceProps } from './route';
import { StartingPanel } from './StartingPanel';

/** Media are mostly there by then. */
const SHOW_FALLBACK_AFTER_MS = 1500;
const RINGBACK_MS = 3000;

interface ConferenceState {
  /** Joined here, or running before. It stays when it is over: nobody joins twice. */
  conference: ConferenceCall | null;
  callState: string | null;
  userStartedCall: boolean;
  showFallback: boolean;
}

/**
 * Leads the user into one room: first the camera's picture, or the home screen when there is none, then, once media,
 * connection and registration are there, the room itself. Each start gets a controller of its own.
 */
export class Conference extends Component<ConferenceProps, ConferenceState> {
  private readonly owned = new Belongings();
  private _joinPending = false;
  private userHangup = false;
  private audioJoinStarted = false;
  private reportedConnecting = false;
  private readonly participants: string[];
  private readonly wait = new JoinWait({
    isReady: () => this.canConnect(),
    ready: () => this.start(),
    gaveUp: () => {
      timestampedLog('Conference: cancelling conference [call]', this.props.callUUID);
      this.props.hangupCall(this.props.callUUID, 'timeout');
    },
  });

  constructor(props: ConferenceProps) {
    super(props);
    const { currentCall, participantsToInvite, skipCountdown } = props;
    this.participants = [...new Set(participantsToInvite)];
    this.state = {
      conference: currentCall,
      callState: currentCall?.state ?? null,
      userStartedCall: skipCountdown,
      showFallback: false,
    };
  }

  override componentDidMount(): void {
    if (this.props.skipCountdown) this.props.countdownSkipped();
    if (this.state.conference) this.follow(this.state.conference);
    this.owned.after(SHOW_FALLBACK_AFTER_MS, () => this.setState({ showFallback: true }));
    this.owned.add(() => {
      this.wait.stop();
      if (this._joinPending) this.props.stopRingback();
      this.reportConnecting(false);
    });
    this.keepGoing();
  }

  override componentDidUpdate(): void {
    this.keepGoing();
  }

  override componentWillUnmount(): void {
    this.owned.release();
  }

  /** Lower case: rooms have no others. */
  private get room(): string {
    return (this.state.conference?.remoteIdentity.uri ?? this.props.targetUri).toLowerCase();
  }

  /** A stream that has ended is none: after a lost connection, nobody would hear it. */
  private get localMedia(): MediaStream | null {
    const { localMedia } = this.props;
    return localMedia?.getTracks().some(({ readyState }) => readyState === 'live') ? localMedia : null;
  }

  private get isVideo(): boolean {
    return this.props.proposedMedia?.video === true;
  }

  private get isConnectingAudio(): boolean {
    return !this.isVideo && !this.props.reconnectingCall && this.state.callState !== 'established';
  }

  private get awaitsUser(): boolean {
    const { proposedMedia, reconnectingCall } = this.props;
    return this.isVideo && !this.state.userStartedCall && !reconnectingCall && !proposedMedia?.acceptedInvite;
  }

  /** Without a picture there is no preview that would begin. */
  private keepGoing(): void {
    if (!this.audioJoinStarted && this.isConnectingAudio && this.localMedia) {
      this.audioJoinStarted = true;
      this.mediaPlaying();
    }
    this.reportConnecting(this.isConnectingAudio);
  }

  private reportConnecting(connecting: boolean): void {
    if (connecting === this.reportedConnecting) return;
    this.reportedConnecting = connecting;
    this.props.setAudioConferenceConnecting(connecting, connecting ? this.hangup : undefined);
  }

  private mediaPlaying = (): void => {
    if (!this.awaitsUser) this.startCallWhenReady();
  };

  private confirmStartCall = (): void => {
    if (!this.state.userStartedCall) this.setState({ userStartedCall: true }, this.startCallWhenReady);
  };

  private startCallWhenReady = (): void => {
    const { callUUID } = this.props;
    if (this._joinPending || this.state.conference)
      return timestampedLog(
        'Conference: start conference [call] when ready skipped — join already pending/active',
        callUUID,
      );
    timestampedLog('Conference: start conference [call] when ready to', this.room);
    this.wait.begin();
  };

  private canConnect(): boolean {
    const { account, connection, registrationState } = this.props;
    const missing = [
      [this.localMedia, 'Conference: no local media'],
      [this.room, 'Room not set yet'],
      [connection, 'Conference: no connection yet'],
      [connection?.state === 'ready', 'Conference: connection is not ready'],
      [account, 'Conference: no account yet'],
      [registrationState === 'registered', 'Conference: account not ready yet'],
    ].find(([isThere]) => !isThere);
    if (missing) console.log(missing[1]);
    return !missing;
  }

  private start(): void {
    this._joinPending = true;
    this.props.startRingback();
    this.owned.after(RINGBACK_MS, () => {
      this._joinPending = false;
      if (this.userHangup) return this.props.stopRingback();
      // The connection, or the microphone, may have gone meanwhile.
      if (this.canConnect()) return this.join();
      this.props.stopRingback();
      this.startCallWhenReady();
    });
  }

  private join(): void {
    const { account, callUUID, iceServers, isMuted, participantsToInvite, proposedMedia, stopRingback } = this.props;
    const localStream = this.localMedia!;
    const { audio = true, cameraOff = false, reconnect = false, video = false } = proposedMedia ?? {};
    const wantsCamera = (video || reconnect) && !cameraOff; // in a room that was lost, it may have been opened since
    if (participantsToInvite.length > 0) timestampedLog('[call] Initial participants', participantsToInvite);
    const conference = account!.joinConference(this.room, {
      id: callUUID ?? undefined,
      pcConfig: { iceServers },
      localStream,
      lets: { audio: !isMuted(callUUID), video: wantsCamera && isShown(localStream) },
      audio,
      video: true,
      offerOptions: { offerToReceiveAudio: false, offerToReceiveVideo: false },
      initialParticipants: participantsToInvite,
    });
    if (!conference) return stopRingback();
    this.follow(conference);
    this.setState({ conference });
  }

  private follow(conference: ConferenceCall): void {
    const changed = (_before: string | null, callState: string): void => {
      this.props.stopRingback();
      this.setState({ callState });
      if (callState === 'accepted' || callState === 'established') this.limitVideo(conference);
    };
    conference.on('stateChanged', changed);
    this.owned.add(() => conference.off('stateChanged', changed));
  }

  /** On the next turn: the connection still works on the change. */
  private limitVideo({ _pc }: ConferenceCall): void {
    if (_pc) this.owned.after(0, () => this.props.applyVideoEncoderParamsToPc(_pc, '[conference]'));
  }

  private hangup = (): void => {
    this.userHangup = true;
    this.wait.stop();
    this.props.hangupCall(this.props.callUUID, 'user_hangup_conference_confirmed');
  };

  /** Under it, the home screen may be in use. */
  override render(): ReactNode {
    return (
      <View pointerEvents="box-none" style={styles.whole}>
        {this.draw()}
      </View>
    );
  }

  private draw(): ReactNode {
    const { props, localMedia } = this;
    const { callState, conference, showFallback } = this.state;
    if (conference && props.visit && callState === 'established')
      return <ConferenceBox {...props} call={conference} visit={props.visit} hangup={this.hangup} />;
    if (this.isConnectingAudio && !props.isAboveLock) return null;
    if (!localMedia)
      return showFallback || props.reconnectingCall ? (
        <StartingPanel
          isReconnecting={props.reconnectingCall}
          cancel={props.reconnectingCall ? this.hangup : props.goBackFunc}
        />
      ) : null;
    return (
      <LocalMedia
        {...props}
        call={conference}
        localMedia={localMedia}
        media={this.isVideo ? 'video' : 'audio'}
        remoteUri={this.room}
        remoteDisplayName={props.callContact?.name || this.room}
        participants={this.participants}
        mediaPlaying={this.mediaPlaying}
        hangupCall={this.hangup}
        awaitingUserCallStart={this.awaitsUser && !this.userHangup}
        confirmStartCall={this.confirmStartCall}
      />
    );
  }
}

const styles = StyleSheet.create({ whole: { flex: 1 } });
