import { type ReactElement, useEffect, useEffectEvent, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useWindowSize } from '../../core/ui/screen';
import { useWindowEdges, type WindowEdges, WindowEdgesContext } from '../../core/ui/windowEdges';
import { timestampedLog } from '../../foundation/log';
import { MediaInfoPanel } from '../../quality/MediaInfoPanel';
import type { Call, CallState } from '../../nuvrartc/types';
import { type AudioCallView, formOf } from './audio/AudioCallView';
import { ButtonBar } from './audio/ButtonBar';
import { layouts } from './audio/layouts';
import { NoticesPlace } from './audio/places';
import { CallOverlay } from './CallOverlay';
import type { CallScreenProps } from './CallScreenProps';
import { RoomInvitationDialog, useRoomInvitation } from './conferenceRequest';
import { DTMFModal } from './DTMFModal';
import { EscalateConferenceModal } from './EscalateConferenceModal';
import { EncryptionFailure } from './encryption/EncryptionFailure';
import { useEncryption } from './encryption/useEncryption';
import { useCallStatus } from './overlay/useCallStatus';
import { useCallMeasures } from './measures/useCallMeasures';
import { useShownCharts } from './measures/useShownCharts';
import { useCallRecording } from './recording/useCallRecording';
import { useStartCountdown } from './useStartCountdown';

const SECONDS_TO_THINK = 4;

/** A call without a picture, or one whose picture the user has put away. */
export function AudioCallBox(props: CallScreenProps): ReactElement {
  const { call, confirmStartCall, hangupCall } = props;
  const [routesOpen, setRoutesOpen] = useState(false);
  const [keypadShown, setKeypadShown] = useState(false);
  const { state, status } = useCallStatus(props);
  const countdown = useStartCountdown({
    seconds: SECONDS_TO_THINK,
    awaits: props.awaitingUserCallStart && !call,
    isPaused: routesOpen,
    screen: 'audiocallbox',
    start: confirmStartCall,
  });
  const recording = useCallRecording(props, state, countdown.cancel);
  const measures = useCallMeasures(props, state);
  const [infoShown, setInfoShown] = useState(false);
  const showMediaInfo = (): void => setInfoShown(true);
  const encryption = useEncryption(props, { raisesAlarm: true });
  useEntryInLog(props, state);
  const invitation = useRoomInvitation(props, 'audio');

  const charts = useShownCharts();
  const size = useWindowSize();
  const form = formOf(props, size);
  const view: AudioCallView = {
    ...props,
    form,
    state,
    status,
    routesOpen,
    setRoutesOpen,
    invitation,
    showKeypad: () => setKeypadShown(true),
    startNow: countdown.startNow,
    recording,
    measures,
    charts,
    showMediaInfo,
    encryption,
  };
  const Layout = layouts[form];
  const edges = useWindowEdges();
  // A phone has no room for both.
  const failureLiesOver = form !== 'tablet';
  const isLower = encryption.hasFailed && !failureLiesOver;
  return (
    <View role="main" style={styles.screen}>
      <EncryptionFailure encryption={encryption} isOver={failureLiesOver} />
      <WindowEdgesContext value={isLower ? withoutTop(edges) : edges}>
        <View style={styles.screen}>
          <CallOverlay
            {...props}
            show
            media="audio"
            hangupCall={() => hangupCall('user_hangup_call')}
            showDtmfFunc={view.showKeypad}
            showMediaInfo={showMediaInfo}
          />
          {/* Built anew for each window: nothing keeps a size that no longer fits. */}
          <Layout key={`${Math.round(size.width)}x${Math.round(size.height)}`} {...view} />
          <ButtonBar view={view} />
        </View>
      </WindowEdgesContext>
      <NoticesPlace {...view} />
      <RoomInvitationDialog invitation={invitation} peer={props} />
      <EscalateConferenceModal {...props} />
      <MediaInfoPanel
        call={call}
        visible={infoShown}
        onClose={() => setInfoShown(false)}
        mediaStuck={encryption.mediaStuck}
      />
      <DTMFModal
        show={keypadShown}
        hide={() => setKeypadShown(false)}
        call={call}
        callKeepSendDtmf={props.callKeepSendDtmf}
      />
    </View>
  );
}

const withoutTop = ({ covered, outside }: WindowEdges): WindowEdges => ({
  covered: { ...covered, top: 0 },
  outside: { ...outside, top: 0 },
});

/** The log tells step by step how long it took from the answer to the first sound. */
function useEntryInLog({ call, callUUID, localMedia }: CallScreenProps, state: CallState | null): void {
  const note = useEffectEvent((step: string) =>
    timestampedLog(`[call] [ui] call_id=${call?.id ?? callUUID ?? '?'}`, step),
  );
  const hasMedia = localMedia !== null;
  const shown = useRef<{ call: Call | null; hasMedia: boolean }>(null);
  useEffect(() => {
    const before = shown.current;
    shown.current = { call, hasMedia };
    const about = `state=${call?.state} direction=${call?.direction}`;
    if (!before) return note(`09 audiocallbox_mount call.${about} hasLocalMediaProp=${hasMedia}`);
    if (call && call !== before.call) note(`10 audiocallbox_call_prop_arrived ${about}`);
    if (hasMedia && !before.hasMedia) note('11 audiocallbox_localmedia_prop_arrived — answerCall path next');
  }, [call, hasMedia]);
  const isEstablished = state === 'established';
  useEffect(() => {
    if (!isEstablished) return;
    note('15 state_established — attachStream next (audio audible after this)');
    note('16 attachStream_done — UI transition complete'); // the phone plays what it hears by itself
  }, [isEstablished]);
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
