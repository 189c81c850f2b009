import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { ActivityIndicator } from 'react-native-paper';
import { Icon } from '../../../core/ui/Icon';
import type { ImageSize } from '../../../platform/images';
import { MessagePicture } from './MessagePicture';

export const mediaWidth = (shortSide: number): number => Math.round(0.78 * shortSide);

interface PictureBodyProps {
  /** Null while it isn't on this phone. */
  source: string | null;
  width: number;
  /** Width by height of its place, which keeps its measures however the picture is turned. */
  ratio: number;
  /** Degrees. */
  rotation: number;
  /** "cover" leaves nothing of its place empty. */
  fit?: 'cover' | 'contain';
  isComing: boolean;
  onSize(size: ImageSize): void;
}

export function PictureBody({
  fit = 'contain',
  isComing,
  onSize,
  ratio,
  rotation,
  source,
  width,
}: PictureBodyProps): ReactElement {
  // A picture that lies on its side must be smaller to be seen whole.
  const scale = rotation % 180 === 0 ? 1 : Math.min(ratio, 1 / ratio);
  const waiting = isComing ? (
    <ActivityIndicator size={28} color="#999999" />
  ) : (
    <Icon name="image-outline" size={36} color="#999999" />
  );
  return (
    <View role="img" aria-label="Photo" style={[styles.place, { width, aspectRatio: ratio }]}>
      {source ? (
        <MessagePicture
          key={String(isComing)} // what was fetched again has the name of what was missing
          source={source}
          fit={fit}
          style={[styles.picture, { transform: [{ rotate: `${rotation}deg` }, { scale }] }]}
          onSize={onSize}
        />
      ) : (
        waiting
      )}
    </View>
  );
}

interface VideoBodyProps {
  /** What stands for it until it plays. */
  still: string | null;
  width: number;
  onPlay(): void;
  onMissing(): void;
}

export function VideoBody({ onMissing, onPlay, still, width }: VideoBodyProps): ReactElement {
  return (
    <View style={[styles.place, styles.video, { width }]}>
      {still ? <MessagePicture source={still} fit="contain" style={styles.picture} onMissing={onMissing} /> : null}
      <Pressable
        role="button"
        aria-label="Play video"
        onPress={onPlay}
        style={({ pressed }) => [styles.disc, pressed && styles.pressed]}
      >
        <Icon name="play" size={50} color="white" />
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  place: {
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    overflow: 'hidden',
    backgroundColor: 'rgba(127,127,127,0.15)',
  },
  picture: { position: 'absolute', inset: 0, width: '100%', height: '100%' },
  disc: {
    width: 80,
    height: 80,
    borderRadius: 40,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(0,0,0,0.4)',
  },
  pressed: { opacity: 0.7 },
  video: { aspectRatio: 16 / 9, backgroundColor: 'black' },
});
