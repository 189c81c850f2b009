import type { ReactElement } from 'react';
import { Pressable, ScrollView, StyleSheet } from 'react-native';
import { useWindowSize } from '../../core/ui/screen';
import type { Participant } from '../../nuvrartc/types';
import { initialColor } from './initialColor';
import { Initial, SpeakingFrame } from './MatrixTile';
import { NameStrip } from './NameStrip';
import { tileName } from './personNames';
import type { Stage } from './Stage';

const LOW_BELOW = 500;

interface ThumbnailsProps {
  people: readonly Participant[];
  stage: Stage;
  bottom: number;
}

/** Those for whom there is no large picture. A tap brings them in front. */
export function Thumbnails({ bottom, people, stage }: ThumbnailsProps): ReactElement {
  // On half a screen, or one on its side, they would hide the large pictures.
  const isLow = useWindowSize().height < LOW_BELOW;
  const size = isLow ? styles.small : styles.usual;
  return (
    <ScrollView
      horizontal
      role="list"
      aria-label="More participants"
      showsHorizontalScrollIndicator={false}
      style={[styles.strip, { bottom }]}
      contentContainerStyle={styles.content}
    >
      {people.map(({ id, identity, muted }) => {
        const name = tileName(identity);
        return (
          <Pressable
            key={id}
            role="button"
            aria-label={name}
            onPress={() => stage.people.bringForward(id)}
            style={({ pressed }) => [
              styles.thumbnail,
              size,
              { backgroundColor: initialColor(identity.uri) },
              pressed && styles.pressed,
            ]}
          >
            {isLow ? null : <Initial name={name} address={identity.uri} size={44} />}
            <NameStrip name={name} isMuted={muted === true} />
            <SpeakingFrame id={id} stage={stage} />
          </Pressable>
        );
      })}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  strip: { position: 'absolute', zIndex: 7, left: 5, right: 5, flexGrow: 0 },
  /** From the right end on, and scrolling once there are more than fit. */
  content: { flexGrow: 1, justifyContent: 'flex-end', gap: 6 },
  thumbnail: { borderRadius: 10, overflow: 'hidden' },
  usual: { width: 112, height: 84 },
  small: { width: 76, height: 57 },
  pressed: { opacity: 0.7 },
});
