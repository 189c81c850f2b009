import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { DialogButton } from '../../core/ui/DialogButton';
import { MenuCloser } from '../../core/ui/MenuCloser';
import { darkMode } from '../../core/ui/darkMode';
import { EdgeToEdge } from '../../core/ui/windowEdges';
import { StreamView } from '../../core/ui/StreamView';
import { AudioRoutePicker } from './AudioRoutePicker';
import { CallButton } from './CallButton';
import { CallOverlay } from './CallOverlay';
import type { OverlayFacts } from './overlay/CallOverlayProps';
import type { FollowedCall } from './overlay/useCallProgress';
import { CameraMenu } from './preview/CameraMenu';
import { CountdownBar } from './preview/CountdownBar';
import { previewTitle } from './preview/previewTitle';
import { useOwnCamera } from './preview/useOwnCamera';
import { useStartCountdown } from './useStartCountdown';
import type { HangupReason } from '../../calls/hangupReasons';
import type { AnyCall } from '../../nuvrartc/types';

const SECONDS_TO_THINK = 6;

export interface LocalMediaProps
  extends Pick<OverlayFacts, 'reconnectingCall' | 'systemMessage' | 'terminatedReason' | 'selectedAudioDevice'> {
  /** Once it is placed. */
  call?: (FollowedCall & Pick<AnyCall, 'gate'>) | null;
  localMedia: MediaStream;
  media: 'audio' | 'video';
  remoteUri: string;
  remoteDisplayName: string | null;
  /** The user may still start the call, or think better of it. */
  awaitingUserCallStart: boolean;
  confirmStartCall?(): void;
  /** Tells that the media is open and seen. */
  mediaPlaying?(): void;
  hangupCall(reason: HangupReason): void;
  goBackFunc?(): void;
  availableAudioDevices: readonly string[];
  selectAudioDevice?(type: string): void;
  /** Of a room: who is in it already. */
  participants?: readonly string[];
  isTablet?: boolean;
  isLandscape?: boolean;
  isFolded?: boolean;
}

/** The user as the others will see them, until the call stands. */
export function LocalMedia(props: LocalMediaProps): ReactElement {
  const { awaitingUserCallStart, call, confirmStartCall, hangupCall, isLandscape = false, media } = props;
  const isVideo = media === 'video';
  const camera = useOwnCamera(props.localMedia, call ?? null);
  const [picker, setPicker] = useState<'camera' | 'route' | null>(null);
  const mayStart = awaitingUserCallStart && confirmStartCall !== undefined;
  const countdown = useStartCountdown({
    seconds: SECONDS_TO_THINK,
    awaits: mayStart && !call,
    isPaused: picker !== null,
    screen: 'localmedia',
    start: () => confirmStartCall?.(),
  });
  const tellPlaying = useEffectEvent(() => props.mediaPlaying?.());
  useEffect(() => tellPlaying(), []);

  const hangUp = (): void => {
    countdown.cancel();
    hangupCall('user_hangup_local_media');
  };
  const size = props.isTablet ? 64 : 54;
  return (
    <EdgeToEdge style={styles.screen}>
      {isVideo ? (
        <StreamView stream={props.localMedia} mirror={camera.facing === 'front'} />
      ) : (
        <View style={[styles.whole, { backgroundColor: groundFor(props.participants) }]} />
      )}
      {picker ? <MenuCloser close={() => setPicker(null)} /> : null}
      <CallOverlay
        {...overlayFacts(props)}
        show
        hangupCall={hangUp}
        goBackFunc={props.goBackFunc}
        selectAudioDevice={props.selectAudioDevice}
      />
      {mayStart ? (
        <View style={[styles.start, { bottom: props.isFolded ? 130 : isLandscape ? 120 : 150 }]}>
          <DialogButton label="Start now" onPress={countdown.startNow} />
          <CountdownBar {...countdown} isPaused={picker !== null} />
        </View>
      ) : null}
      <View role="toolbar" aria-label="Call" style={[styles.controls, { bottom: isLandscape ? 30 : 50 }]}>
        {isVideo ? (
          <CameraMenu
            camera={camera}
            size={size}
            isOpen={picker === 'camera'}
            setOpen={(open) => setPicker(open ? 'camera' : null)}
          />
        ) : null}
        <AudioRoutePicker
          routes={props.availableAudioDevices}
          selected={props.selectedAudioDevice ?? null}
          size={size}
          switchesAtOnce={false}
          isOpen={picker === 'route'}
          setOpen={(open) => setPicker(open ? 'route' : null)}
          select={(type) => props.selectAudioDevice?.(type)}
        />
        <View style={styles.apart}>
          <CallButton icon="phone-hangup" label="Hangup" tone="hangup" size={size} onPress={hangUp} />
        </View>
      </View>
    </EdgeToEdge>
  );
}

const overlayFacts = (props: LocalMediaProps): OverlayFacts => ({
  call: props.call ?? null,
  remoteUri: props.remoteUri,
  remoteDisplayName: previewTitle(props.remoteUri, props.remoteDisplayName),
  localMedia: props.localMedia,
  media: props.media,
  reconnectingCall: props.reconnectingCall ?? false,
  systemMessage: props.systemMessage ?? null,
  terminatedReason: props.terminatedReason ?? null,
  availableAudioDevices: props.availableAudioDevices,
  selectedAudioDevice: props.selectedAudioDevice ?? null,
});

/** A room is dark also by day. */
function groundFor(participants: readonly string[] | undefined): string {
  const { background, isDark } = darkMode.getTheme();
  return isDark || participants ? '#101214' : background;
}

const styles = StyleSheet.create({
  screen: { backgroundColor: 'black' },
  whole: StyleSheet.absoluteFill,
  start: { position: 'absolute', zIndex: 11, alignSelf: 'center', minWidth: 180, gap: 10 },
  controls: { position: 'absolute', zIndex: 12, alignSelf: 'center', flexDirection: 'row', gap: 16 },
  apart: { marginLeft: 14 },
});
