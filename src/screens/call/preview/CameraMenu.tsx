import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../../core/ui/Icon';
import { CallButton } from '../CallButton';
import type { Facing, OwnCamera } from './useOwnCamera';

export interface CameraMenuProps {
  camera: OwnCamera;
  size: number;
  isOpen: boolean;
  setOpen(open: boolean): void;
}

const cameras: { facing: Facing; label: string; icon: string }[] = [
  { facing: 'front', label: 'Front camera', icon: 'camera-front' },
  { facing: 'back', label: 'Back camera', icon: 'camera-rear' },
];

/** Which camera the others see, and whether they see it. */
export function CameraMenu({ camera, isOpen, setOpen, size }: CameraMenuProps): ReactElement {
  const { facing, isMuted, select, toggleMuted } = camera;
  const entries = [
    ...cameras
      .filter((other) => isMuted || other.facing !== facing)
      .map((other) => ({ ...other, run: () => select(other.facing) })),
    isMuted
      ? { label: 'Start video', icon: 'video', run: toggleMuted }
      : { label: 'Stop video', icon: 'video-off', run: toggleMuted },
  ];
  return (
    <View>
      <CallButton icon="video" label="Camera" size={size} onPress={() => setOpen(!isOpen)} />
      {isMuted ? (
        <View style={styles.cross}>
          <Icon name="close" size={size} color="#D32F2F" />
        </View>
      ) : null}
      {isOpen ? (
        <View role="menu" aria-label="Camera" style={styles.menu}>
          {entries.map(({ icon, label, run }) => (
            <Pressable
              key={label}
              role="menuitem"
              aria-label={label}
              style={({ pressed }) => [styles.entry, pressed && styles.pressed]}
              onPress={() => {
                setOpen(false);
                run();
              }}
            >
              <Icon name={icon} size={28} color="white" />
              <Text numberOfLines={1} style={styles.label}>
                {label}
              </Text>
            </Pressable>
          ))}
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  cross: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center', pointerEvents: 'none' },
  menu: {
    position: 'absolute',
    bottom: '100%',
    left: 0,
    marginBottom: 14,
    paddingVertical: 6,
    borderRadius: 14,
    backgroundColor: 'rgba(20, 20, 20, 0.94)',
  },
  entry: { flexDirection: 'row', alignItems: 'center', gap: 14, minHeight: 48, paddingHorizontal: 16 },
  pressed: { backgroundColor: 'rgba(255, 255, 255, 0.12)' },
  label: { color: 'white', fontSize: 16, lineHeight: 22, width: 112 },
});
