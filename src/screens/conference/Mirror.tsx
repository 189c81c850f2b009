import { type ReactElement, useEffect, useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Icon } from '../../core/ui/Icon';
import { StreamView } from '../../core/ui/StreamView';
import type { IconName } from '../../core/ui/icons';
import { TouchMargin } from '../../core/ui/TouchMargin';
import { phone } from '../../platform/phone';
import { facingOf } from '../../calls/camera';
import { swapCameras } from './cameraMenu';
import type { RoomScreen } from './RoomScreen';

export const MIRROR_SIZE = { width: 92, height: 122 };
const CONTROLS_FOR_MS = 5000;

export const hasMirror = ({ visit }: Pick<RoomScreen, 'visit'>): boolean =>
  visit.camera !== null && visit.showsMyself && !visit.question;

/** What others see of the user, beside the list and the chat. A tap shows what can be done about it. */
export function Mirror({ screen: { call, visit } }: { screen: RoomScreen }): ReactElement {
  const { camera, wantsCamera } = visit;
  const [isTouched, setTouched] = useState(false);
  useEffect(() => {
    if (!isTouched) return;
    const timer = phone.timers.after(CONTROLS_FOR_MS, () => setTouched(false));
    return () => phone.timers.cancel(timer);
  }, [isTouched]);
  return (
    <View style={styles.mirror}>
      <Pressable role="button" aria-label="Mirror" style={styles.picture} onPress={() => setTouched(!isTouched)}>
        {wantsCamera ? (
          <StreamView stream={call.getLocalStreams()[0] ?? null} mirror={facingOf(camera) === 'front'} />
        ) : (
          <Icon name="video-off" size={32} color="#888888" />
        )}
      </Pressable>
      {isTouched ? (
        <>
          <Corner
            place={styles.topLeft}
            icon="camera-switch"
            label="Switch camera"
            onPress={() => swapCameras(visit)}
          />
          <Corner
            place={styles.topRight}
            icon="close"
            label="Close mirror"
            onPress={() => visit.setShowsMyself(false)}
          />
          <Corner
            place={styles.bottomLeft}
            icon={wantsCamera ? 'video' : 'video-off'}
            label={wantsCamera ? 'Mute camera' : 'Resume camera'}
            onPress={() => visit.wantCamera(!wantsCamera)}
          />
        </>
      ) : null}
    </View>
  );
}

interface CornerProps {
  place: object;
  icon: IconName;
  label: string;
  onPress(): void;
}

const Corner = ({ icon, label, onPress, place }: CornerProps): ReactElement => (
  <Pressable role="button" aria-label={label} onPress={onPress} style={[styles.corner, place]}>
    <TouchMargin by={8} />
    <Icon name={icon} size={16} color="white" />
  </Pressable>
);

const styles = StyleSheet.create({
  mirror: {
    ...MIRROR_SIZE,
    overflow: 'hidden',
    borderRadius: 10,
    backgroundColor: '#1A1A1A',
  },
  picture: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  corner: {
    position: 'absolute',
    width: 28,
    height: 28,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
    backgroundColor: 'rgba(0, 0, 0, 0.55)',
  },
  topLeft: { top: 4, left: 4 },
  topRight: { top: 4, right: 4 },
  bottomLeft: { bottom: 4, left: 4 },
});
