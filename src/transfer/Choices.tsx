/*
 * Draws a caption and a wrapping row of round buttons that act as one radio group. It keeps no
 * state of its own: the caller says which value holds, a press hands the value of that button
 * back, and the mark moves only when the caller renders again with the new value.
 */
import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { useModalColors } from '../core/ui/paperTheme';

export interface ChoicesProps<Value> {
  /** What is chosen; also read out to who can't see it. */
  label: string;
  /**
   * The labels double as React keys, so no two may be alike within a group. Values may be
   * undefined, as in a choice that sets no limit.
   */
  choices: readonly { value: Value; label: string }[];
  chosen: Value;
  choose(value: Value): void;
}

/** A few answers side by side, of which one holds. */
export function Choices<Value>({ label, choices, chosen, choose }: ChoicesProps<Value>): ReactElement {
  const { panel, link, isDark, textPrimary, textSecondary } = useModalColors();
  return (
    <View role="radiogroup" aria-label={label} style={styles.group}>
      <Text style={[styles.caption, { color: textSecondary }]}>{label}</Text>
      <View style={styles.row}>
        {choices.map((choice) => {
          // Strict equality: undefined matches undefined, but an object would have to be the very
          // same one to be marked.
          const isChosen = choice.value === chosen;
          return (
            <Pressable
              key={choice.label}
              role="radio"
              aria-label={choice.label}
              aria-checked={isChosen}
              onPress={() => choose(choice.value)}
              style={({ pressed }) => [
                styles.choice,
                { backgroundColor: isChosen ? link : panel },
                pressed && styles.pressed,
              ]}
            >
              <Text style={[styles.text, { color: isChosen ? (isDark ? '#111B21' : '#FFFFFF') : textPrimary }]}>
                {choice.label}
              </Text>
            </Pressable>
          );
        })}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  group: { gap: 6 },
  caption: { fontSize: 13, lineHeight: 18 },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
  choice: { minHeight: 36, justifyContent: 'center', paddingHorizontal: 11, borderRadius: 18 },
  pressed: { opacity: 0.7 },
  text: { fontSize: 14, lineHeight: 20 },
});
