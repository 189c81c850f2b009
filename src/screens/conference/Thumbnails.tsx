import type { ReactElement } from 'react';
import { Pressable, ScrollView, StyleSheet } from 'react-native';
import type { Participant } from '../../nuvrartc/types';
import { Initial, SpeakingFrame } from './MatrixTile';
import { NameStrip } from './NameStrip';
import { tileName } from './personNames';
import type { Stage } from './Stage';

interface ThumbnailsProps {
  people: readonly Participant[];
  stage: Stage;
  bottom: number;
}

/** Those for whom there is no large picture. A tap brings them in front. */
export const Thumbnails = ({ bottom, people, stage }: ThumbnailsProps): ReactElement => (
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
          style={({ pressed }) => [styles.thumbnail, pressed && styles.pressed]}
        >
          <Initial name={name} address={identity.uri} size={44} />
          <NameStrip name={name} isMuted={muted === true} />
          <SpeakingFrame id={id} stage={stage} />
        </Pressable>
      );
    })}
  </ScrollView>
);

const styles = StyleSheet.create({
  strip: { position: 'absolute', zIndex: 7, left: 5, right: 5, flexGrow: 0 },
  /** From the right end on, and scrolling once there are more than fit. */
  content: { flexGrow: 1, justifyContent: 'flex-end', gap: 6 },
  thumbnail: { width: 112, height: 84, borderRadius: 10, overflow: 'hidden' },
  pressed: { opacity: 0.7 },
});
