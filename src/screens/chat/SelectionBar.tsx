import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';

/** Its height. */
export const SELECTION_BAR = 60;

interface SelectionBarProps {
  count: number;
  onDelete(): void;
  onCancel(): void;
  onShare(): void;
}

/** Over the lower edge of a gallery: what can be done with what is ticked. */
export const SelectionBar = ({ count, onCancel, onDelete, onShare }: SelectionBarProps): ReactElement => (
  <View role="toolbar" aria-label="Selection" style={styles.bar}>
    <Choice label={`Delete (${count})`} color="#FF6B5E" onPress={onDelete} />
    <Choice label="Cancel" color="white" onPress={onCancel} />
    <Choice label={`Share (${count})`} color="#64B5F6" onPress={onShare} />
  </View>
);

const Choice = ({ color, label, onPress }: { label: string; color: string; onPress(): void }): ReactElement => (
  <Pressable
    role="button"
    aria-label={label}
    onPress={onPress}
    style={({ pressed }) => [styles.choice, pressed && styles.pressed]}
  >
    <Text style={[styles.label, { color }]}>{label}</Text>
  </Pressable>
);

const styles = StyleSheet.create({
  bar: {
    position: 'absolute',
    right: 0,
    bottom: 0,
    left: 0,
    height: SELECTION_BAR,
    flexDirection: 'row',
    justifyContent: 'space-evenly',
    alignItems: 'center',
    backgroundColor: 'rgba(0,0,0,0.9)',
  },
  choice: { minHeight: 44, justifyContent: 'center', paddingHorizontal: 14 },
  pressed: { opacity: 0.6 },
  label: { fontSize: 16, lineHeight: 22, fontWeight: '600' },
});
