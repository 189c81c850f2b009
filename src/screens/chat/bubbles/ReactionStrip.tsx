import type { ReactElement } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../../core/ui/Icon';
import { useArrowKeys } from './arrowKeys';
import type { MenuColors } from './menuColors';

interface ReactionStripProps {
  reactions: readonly string[];
  colors: MenuColors;
  onReact(emoji: string): void;
  /** None of these will do. */
  onPickerOpen(): void;
}

export function ReactionStrip({ colors, onPickerOpen, onReact, reactions }: ReactionStripProps): ReactElement {
  const keyStop = useArrowKeys();
  return (
    <View style={[styles.strip, { backgroundColor: colors.surface }]}>
      <ScrollView horizontal showsHorizontalScrollIndicator={false} contentContainerStyle={styles.reactions}>
        {reactions.map((emoji, place) => (
          <Pressable
            key={emoji}
            {...keyStop(place)}
            role="button"
            aria-label={`React with ${emoji}`}
            onPress={() => onReact(emoji)}
            style={({ pressed }) => [styles.reaction, pressed && styles.pressed]}
          >
            <Text style={styles.emoji}>{emoji}</Text>
          </Pressable>
        ))}
      </ScrollView>
      <View style={[styles.divider, { backgroundColor: colors.divider }]} />
      <Pressable
        role="button"
        aria-label="Pick another emoji"
        onPress={onPickerOpen}
        style={({ pressed }) => [styles.reaction, pressed && styles.pressed]}
      >
        <Icon name="plus" size={24} color={colors.subtle} />
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  strip: {
    flexDirection: 'row',
    alignItems: 'center',
    flexShrink: 0,
    width: '100%',
    maxWidth: 480,
    height: 52,
    paddingHorizontal: 4,
    borderRadius: 26,
    overflow: 'hidden',
  },
  reactions: { alignItems: 'center' },
  reaction: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  pressed: { transform: [{ scale: 1.25 }] },
  emoji: { fontSize: 27, lineHeight: 36 },
  divider: { width: 1, height: 28 },
});
