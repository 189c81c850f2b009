import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Icon } from '../../core/ui/Icon';
import { StreamView } from '../../core/ui/StreamView';
import type { IconName } from '../../core/ui/icons';
import { TouchMargin } from '../../core/ui/TouchMargin';
import { facingOf } from '../../calls/camera';
import { swapCameras } from './cameraMenu';
import { NameStrip } from './NameStrip';
import type { RoomScreen } from './RoomScreen';

interface SelfTileProps {
  screen: RoomScreen;
  /** "alone" fills the screen, since nobody else is seen; "floating" is the small one. */
  form: 'tile' | 'alone' | 'floating';
}

/** The user as the others see them, only mirrored. */
export function SelfTile({ form, screen }: SelfTileProps): ReactElement {
  const { call, isFullScreen, muted, stage, visit } = screen;
  const isSmall = form === 'floating';
  const hide = (): void => visit.setShowsMyself(false);
  /** Whoever was chosen to be seen stays where they are. */
  const canMove = form !== 'alone' && stage.others.length > 0 && stage.speakers.length === 0;
  const button = { isSmall };
  return (
    <View role="group" aria-label="Myself" style={styles.tile}>
      <StreamView
        stream={call.getLocalStreams()[0] ?? null}
        fit={stage.fit}
        mirror={facingOf(visit.camera) === 'front'}
      />
      {isSmall ? null : <NameStrip name="Myself" isMuted={muted} />}
      {isFullScreen ? null : (
        <Corner
          {...button}
          place={isSmall ? 'topLeft' : 'topRight'}
          icon="camera-switch"
          label="Swap cameras"
          onPress={() => swapCameras(visit)}
        />
      )}
      {isSmall ? <Corner {...button} place="topRight" icon="close" label="Close mirror" onPress={hide} /> : null}
      {canMove ? (
        <Corner
          {...button}
          place="bottomRight"
          icon={stage.floats ? 'grid' : 'close'}
          label={stage.floats ? 'Exit grid layout' : 'Enter grid layout'}
          onPress={() => stage.toggleFloats()}
        />
      ) : null}
    </View>
  );
}

interface CornerProps {
  isSmall: boolean;
  place: 'topLeft' | 'topRight' | 'bottomRight';
  icon: IconName;
  label: string;
  onPress(): void;
}

const Corner = ({ icon, isSmall, label, onPress, place }: CornerProps): ReactElement => (
  <Pressable
    role="button"
    aria-label={label}
    onPress={onPress}
    style={({ pressed }) => [styles.corner, isSmall ? small[place] : large[place], pressed && styles.pressed]}
  >
    <TouchMargin by={12} />
    <Icon name={icon} size={isSmall ? 16 : 22} color="white" />
  </Pressable>
);

const small = StyleSheet.create({
  topLeft: { top: 4, left: 4, width: 26, height: 26 },
  topRight: { top: 4, right: 4, width: 26, height: 26 },
  bottomRight: { bottom: 4, right: 4, width: 26, height: 26 },
});
const large = StyleSheet.create({
  topLeft: { top: 12, left: 12, width: 36, height: 36 },
  topRight: { top: 12, right: 12, width: 36, height: 36 },
  bottomRight: { bottom: 12, right: 12, width: 36, height: 36 },
});

const styles = StyleSheet.create({
  tile: { ...StyleSheet.absoluteFill, overflow: 'hidden', backgroundColor: '#1A1A1A' },
  corner: {
    position: 'absolute',
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 999,
    backgroundColor: 'rgba(0, 0, 0, 0.55)',
  },
  pressed: { opacity: 0.6 },
});
