import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { StreamView } from '../../core/ui/StreamView';
import type { Participant } from '../../nuvrartc/types';
import { initialColor, initialOf } from './initialColor';
import { NameStrip } from './NameStrip';
import { tileName } from './personNames';
import type { Stage } from './Stage';
import { lineStatus } from './tileRules';
import { useIsSpeaking } from './useLevel';
import { useNow } from './useRoomNews';
import { unsupportedCodec } from './videoCodecs';

interface MatrixTileProps {
  participant: Participant;
  stage: Stage;
}

/** Somebody else, large. */
export function MatrixTile({ participant, stage }: MatrixTileProps): ReactElement {
  const { id, identity } = participant;
  const name = tileName(identity);
  const codec = unsupportedCodec(participant);
  /** Whoever takes part with sound alone never is. */
  const [isDrawn, setDrawn] = useState(false);
  return (
    <View role="group" aria-label={name} style={styles.tile}>
      <StreamView stream={participant.streams[0] ?? null} fit={stage.fit} onSize={({ width }) => setDrawn(width > 0)} />
      {isDrawn && !stage.matrix.degraded.has(id) ? null : <Initial name={name} address={identity.uri} size={88} />}
      <Strip participant={participant} name={name} stage={stage} />
      {codec ? (
        <Text numberOfLines={2} style={styles.warning}>
          Video codec not supported: {codec}
        </Text>
      ) : null}
    </View>
  );
}

/** In the place of a picture that hasn't come, or doesn't move. */
export const Initial = ({ address, name, size }: { address: string; name: string; size: number }): ReactElement => (
  <View style={[styles.whole, { backgroundColor: initialColor(address || name || '?') }]}>
    <View style={[styles.disc, { width: size, height: size, borderRadius: size / 2 }]}>
      <Text aria-hidden style={[styles.letter, { fontSize: size / 2, lineHeight: Math.round(0.7 * size) }]}>
        {initialOf(name)}
      </Text>
    </View>
  </View>
);

function Strip({ name, participant, stage }: MatrixTileProps & { name: string }): ReactElement {
  useNow();
  const line = stage.figures.lines.get(participant.id);
  const isSilent = stage.silent.has(participant.id);
  const status = isSilent ? 'No media' : line && line.loss < 100 ? lineStatus(line) : '';
  return <NameStrip name={name} isMuted={participant.muted === true} status={status} />;
}

/** Around the picture of whoever speaks. */
export function SpeakingFrame({ id, stage }: { id: string; stage: Stage }): ReactElement | null {
  return useIsSpeaking(stage, id) ? <View aria-label="Speaking" style={styles.frame} /> : null;
}

const styles = StyleSheet.create({
  tile: { ...StyleSheet.absoluteFill, overflow: 'hidden', backgroundColor: '#1A1D21' },
  whole: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center' },
  disc: { alignItems: 'center', justifyContent: 'center', backgroundColor: 'rgba(255, 255, 255, 0.18)' },
  letter: { color: 'white', fontWeight: '600', letterSpacing: 0 },
  warning: {
    position: 'absolute',
    top: 10,
    alignSelf: 'center',
    maxWidth: '90%',
    paddingHorizontal: 12,
    paddingVertical: 4,
    borderRadius: 14,
    overflow: 'hidden',
    color: 'white',
    backgroundColor: 'rgba(211, 47, 47, 0.85)',
    pointerEvents: 'none',
  },
  frame: {
    ...StyleSheet.absoluteFill,
    borderWidth: 3,
    borderColor: '#25D366',
    pointerEvents: 'none',
  },
});
