import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../../../core/ui/DialogButton';
import { DialogCard } from '../../../core/ui/DialogCard';
import { useWindowEdges } from '../../../core/ui/windowEdges';
import { BAR_HEIGHT } from '../CallOverlay';

export interface CameraPromptProps {
  /** The other side, which has added its own picture. */
  name: string;
  isFolded: boolean;
  enable(): void;
  keepAudioOnly(): void;
}

/** Nobody is seen before they have said so. The bar above stays: its menu also ends the call. */
export function CameraPrompt({ enable, isFolded, keepAudioOnly, name }: CameraPromptProps): ReactElement {
  const { covered } = useWindowEdges();
  const free = {
    top: BAR_HEIGHT + covered.top,
    paddingLeft: 12 + covered.left,
    paddingRight: 12 + covered.right,
    paddingBottom: 12 + covered.bottom,
  };
  if (isFolded)
    return (
      <View role="dialog" aria-label="Enable your camera?" style={[styles.layer, styles.small, free]}>
        <DialogButton icon="video" label="Start Camera" onPress={enable} />
        <DialogButton mode="outlined" label="Audio only" textColor="white" onPress={keepAudioOnly} />
      </View>
    );
  return (
    <View role="dialog" aria-label="Enable your camera?" style={[styles.layer, free]}>
      <DialogCard
        title="Enable your camera?"
        style={styles.card}
        buttons={
          <>
            <DialogButton mode="text" label="Audio only" onPress={keepAudioOnly} />
            <DialogButton label="Enable camera" onPress={enable} />
          </>
        }
      >
        <Text style={styles.text}>
          {name} is calling with video. Pick whether to start your camera now, or stay audio-only and turn it on later.
        </Text>
      </DialogCard>
    </View>
  );
}

const styles = StyleSheet.create({
  layer: {
    position: 'absolute',
    zIndex: 12,
    left: 0,
    right: 0,
    bottom: 0,
    justifyContent: 'flex-end',
    backgroundColor: 'rgba(0, 0, 0, 0.45)',
  },
  small: { justifyContent: 'center', alignItems: 'center', gap: 12, backgroundColor: 'black' },
  card: { width: '100%', maxWidth: 560 },
  text: { fontSize: 16, lineHeight: 22 },
});
