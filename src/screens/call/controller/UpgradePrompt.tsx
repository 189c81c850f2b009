import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../../../core/ui/DialogButton';
import { DialogCard } from '../../../core/ui/DialogCard';
import { EdgeToEdge, useWindowEdges } from '../../../core/ui/windowEdges';
import { StreamView } from '../../../core/ui/StreamView';
import { CallButton } from '../CallButton';
import type { Facing } from '../../../calls/camera';

export interface UpgradePromptProps {
  stream: MediaStream;
  facing: Facing;
  /** Who will see the picture. */
  name: string;
  flip(): void;
  cancel(): void;
  enable(): void;
}

const GAP = 16;

/** Before the other side sees the user, the user does. */
export function UpgradePrompt(props: UpgradePromptProps): ReactElement {
  const { cancel, enable, facing, flip, name, stream } = props;
  const { covered } = useWindowEdges();
  const free = {
    paddingTop: GAP + covered.top,
    paddingRight: GAP + covered.right,
    paddingBottom: GAP + covered.bottom,
    paddingLeft: GAP + covered.left,
  };
  return (
    <EdgeToEdge role="dialog" aria-label="Enable your camera?" style={[styles.layer, free]}>
      <View style={styles.picture}>
        <StreamView stream={stream} mirror={facing === 'front'} />
        <View style={styles.corner}>
          <CallButton icon="camera-flip" label="Switch camera" onPress={flip} />
        </View>
      </View>
      <DialogCard
        title="Enable your camera?"
        buttons={
          <>
            <DialogButton mode="text" label="Cancel" onPress={cancel} />
            <DialogButton label="Enable camera" onPress={enable} />
          </>
        }
      >
        <Text style={styles.text}>
          Add video to this call with {name}. Tap Enable camera to share, or Cancel to stay audio-only.
        </Text>
      </DialogCard>
    </EdgeToEdge>
  );
}

const styles = StyleSheet.create({
  layer: {
    zIndex: 30,
    gap: 12,
    backgroundColor: 'rgba(0, 0, 0, 0.85)',
  },
  picture: { flex: 1, minHeight: 0, borderRadius: 16, overflow: 'hidden', backgroundColor: 'black' },
  text: { fontSize: 16, lineHeight: 22, textAlign: 'center' },
  corner: { position: 'absolute', top: 12, right: 12 },
});
