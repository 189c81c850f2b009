import type { ReactElement } from 'react';
import { StyleSheet, View, type ViewStyle } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../core/ui/Icon';

interface NameStripProps {
  name: string;
  isMuted: boolean;
  /** How their line does, where that is worth a word. */
  status?: string;
}

/** Whose picture it is, over its lower edge. */
export const NameStrip = ({ isMuted, name, status }: NameStripProps): ReactElement => (
  <View style={[styles.strip, shade]}>
    {isMuted ? <Icon name="microphone-off" size={15} color="white" /> : null}
    <Text numberOfLines={1} style={styles.name}>
      {name}
    </Text>
    {status ? <Text style={styles.status}>{status}</Text> : null}
  </View>
);

const shade = { backgroundImage: 'linear-gradient(transparent, rgba(0, 0, 0, 0.6))' } as ViewStyle;

const styles = StyleSheet.create({
  strip: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingTop: 28,
    paddingBottom: 8,
    paddingHorizontal: 12,
    pointerEvents: 'none',
  },
  name: { flexShrink: 1, color: 'white', fontSize: 14, lineHeight: 19, letterSpacing: 0, writingDirection: 'auto' },
  status: { color: 'rgba(255, 255, 255, 0.8)', fontSize: 12, lineHeight: 17, letterSpacing: 0 },
});
