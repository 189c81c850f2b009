import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { useWindowEdges } from '../../core/ui/windowEdges';
import { BUTTONS_BOTTOM, buttonSize } from './controls';
import { reviveCamera } from './reviveCamera';
import type { RoomScreen } from './RoomScreen';

/** Nobody is seen before they have said so. What lies beside the card can be used meanwhile. */
export function CameraQuestion({ screen }: { screen: RoomScreen }): ReactElement | null {
  const { isLandscape, visit } = screen;
  const { covered } = useWindowEdges();
  if (!visit.question || !visit.camera) return null;
  const isAtStart = visit.question === 'atStart';
  const isOverButtons = visit.view === 'audio' && !isLandscape;
  const place = {
    justifyContent: isOverButtons ? 'flex-end' : 'center',
    paddingBottom: covered.bottom + (isOverButtons ? BUTTONS_BOTTOM + buttonSize(screen) + 12 : 0),
  } as const;
  const start = (): void => {
    visit.startCamera();
    void reviveCamera(visit);
  };
  return (
    <View role="dialog" aria-label="Enable your camera?" style={[styles.layer, place]}>
      <DialogCard
        title="Enable your camera?"
        style={styles.card}
        buttons={
          <>
            <DialogButton
              mode="text"
              label={isAtStart ? 'Audio only' : 'View only'}
              onPress={() => visit.stayUnseen()}
            />
            <DialogButton icon="video" label="Start video" onPress={start} />
          </>
        }
      >
        <Text style={styles.text}>
          Your camera will be visible to everyone in the conference.{' '}
          {isAtStart
            ? 'Start video now, or stay audio-only and turn it on later.'
            : 'Start video to share, or View only to watch without your camera.'}
        </Text>
      </DialogCard>
    </View>
  );
}

const styles = StyleSheet.create({
  layer: { ...StyleSheet.absoluteFill, zIndex: 20, paddingHorizontal: 12, pointerEvents: 'box-none' },
  card: { width: '100%', maxWidth: 480 },
  text: { fontSize: 16, lineHeight: 22 },
});
