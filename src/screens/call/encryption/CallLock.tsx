import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { formatEncryptedKindsLabel } from '../../../media_security/formats';
import type { EncryptionView } from './useEncryption';

const colors = {
  verified: 'rgba(0, 170, 80, 0.9)',
  unverified: 'rgba(230, 120, 0, 0.95)',
  mismatch: 'rgba(200, 30, 30, 0.9)',
};

interface CallLockProps {
  encryption: EncryptionView;
  /** Kinds that are named when they alone are sealed. */
  namesAlone: readonly ('audio' | 'video')[];
  /** Over a picture, whatever its colours are. */
  isOverPicture?: boolean;
  /** Where something else wants the room: a low picture, or the figures beside it. */
  isSmall?: boolean;
  /** Where no other button does it. */
  showFigures?: () => void;
}

/** Lit while nobody on the way can listen in. Its colour says how well the other side is known. */
export function CallLock(props: CallLockProps): ReactElement {
  const { encryption, isOverPicture = false, isSmall = false, namesAlone, showFigures } = props;
  const { agreement, compare, status } = encryption;
  const kinds = formatEncryptedKindsLabel(agreement?.encryptedKinds ?? []);
  const alone = namesAlone.some((kind) => kind === kinds) ? `${kinds} only ` : '';
  const text = status === 'mismatch' ? '⚠ SAS changed' : `🔒 zRTP ${alone}encrypted`;
  return (
    <View style={styles.lock}>
      <View style={[styles.row, isSmall && styles.smallRow]}>
        <Pressable
          role="button"
          aria-label={text}
          onPress={compare}
          style={({ pressed }) => [
            styles.pill,
            isSmall && styles.smallPill,
            { backgroundColor: colors[status ?? 'unverified'] },
            pressed && styles.pressed,
          ]}
        >
          <Text numberOfLines={1} style={[styles.text, isSmall && styles.smallText]}>
            {text}
          </Text>
        </Pressable>
        {showFigures ? (
          <Pressable
            role="button"
            aria-label="Media info"
            onPress={showFigures}
            style={[styles.pill, isSmall && styles.smallPill, styles.info]}
          >
            <Text style={[styles.text, styles.italic]}>i</Text>
          </Pressable>
        ) : null}
      </View>
      {status === 'verified' ? null : (
        <Text style={[styles.hint, isOverPicture && styles.hintOverPicture]}>Tap to verify</Text>
      )}
    </View>
  );
}

/** Keys are there, and nothing arrives. */
export const StuckPill = ({ showFigures }: { showFigures: (() => void) | undefined }): ReactElement => (
  <Pressable
    role="button"
    onPress={showFigures}
    style={({ pressed }) => [styles.pill, { backgroundColor: colors.unverified }, pressed && styles.pressed]}
  >
    <Text numberOfLines={1} style={styles.text}>
      ⚠ Media stuck — tap for info
    </Text>
  </Pressable>
);

const styles = StyleSheet.create({
  lock: { alignItems: 'center', maxWidth: '100%', gap: 4 },
  pill: {
    justifyContent: 'center',
    maxWidth: '100%',
    minHeight: 40,
    paddingHorizontal: 18,
    borderRadius: 20,
  },
  row: { flexDirection: 'row', maxWidth: '100%', gap: 14 },
  smallRow: { gap: 10 },
  smallPill: { minHeight: 36, paddingHorizontal: 10 },
  smallText: { fontSize: 14, lineHeight: 19 },
  info: { flexShrink: 0, minWidth: 40, alignItems: 'center', paddingHorizontal: 0, backgroundColor: '#FFFFFF59' },
  italic: { fontStyle: 'italic' },
  pressed: { opacity: 0.75 },
  text: { color: '#FFFFFF', fontSize: 16, lineHeight: 22, fontWeight: 'bold' },
  hint: { fontSize: 13, lineHeight: 18, fontStyle: 'italic', opacity: 0.75 },
  hintOverPicture: { color: '#FFFFFF', opacity: 0.9, textShadowColor: 'black', textShadowRadius: 3 },
});
