import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { useModalColors } from './paperTheme';
import { Pill } from './Pill';
import type { IconName } from './icons';

export interface Choice<Value> {
  value: Value;
  label: string;
  icon?: IconName;
  disabled?: boolean;
}

export interface ChoicesProps<Value> {
  /** What is chosen. */
  label: string;
  /** Where a heading says it already. */
  isLabelHidden?: boolean;
  choices: readonly Choice<Value>[];
  /** May be none of them. */
  chosen: Value;
  choose(value: Value): void;
}

/** A few answers side by side, of which one holds. */
export function Choices<Value>({
  label,
  isLabelHidden = false,
  choices,
  chosen,
  choose,
}: ChoicesProps<Value>): ReactElement {
  const { textSecondary } = useModalColors();
  return (
    <View role="radiogroup" aria-label={label} style={styles.group}>
      {isLabelHidden ? null : <Text style={[styles.label, { color: textSecondary }]}>{label}</Text>}
      <View style={styles.row}>
        {choices.map(({ value, ...choice }) => (
          <Pill key={choice.label} role="radio" isOn={value === chosen} onPress={() => choose(value)} {...choice} />
        ))}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  group: { gap: 8 },
  label: { fontSize: 13, lineHeight: 18, letterSpacing: 0 },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
