import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../core/ui/Icon';
import { useModalColors } from '../../core/ui/paperTheme';

export interface DisclaimerBoxProps {
  text: string;
  /** The user doesn't want to read it again. */
  isLast: boolean;
  change(isLast: boolean): void;
}

/** What becomes of the user's place. */
export function DisclaimerBox({ change, isLast, text }: DisclaimerBoxProps): ReactElement {
  const { divider, link, textSecondary } = useModalColors();
  return (
    <View style={[styles.box, { borderColor: divider }]}>
      <Text style={[styles.text, { color: textSecondary }]}>{text}</Text>
      <Pressable
        role="checkbox"
        aria-label="Do not show this again"
        aria-checked={isLast}
        onPress={() => change(!isLast)}
        style={styles.check}
      >
        <Icon name={isLast ? 'checkbox-marked' : 'checkbox-blank-outline'} size={20} color={link} />
        <Text style={styles.text}>Do not show this again</Text>
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  box: { padding: 8, borderWidth: 1, borderRadius: 8 },
  text: { fontSize: 12, lineHeight: 16 },
  check: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 6, minHeight: 36 },
});
