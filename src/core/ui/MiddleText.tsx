import type { ReactElement } from 'react';
import { type StyleProp, StyleSheet, type TextStyle, View } from 'react-native';
import { Text } from 'react-native-paper';

/** Enough to tell two addresses of one person apart by their domain. */
const END_LENGTH = 10;

export interface MiddleTextProps {
  children: string;
  style?: StyleProp<TextStyle>;
}

/** One line that loses its middle when there is no room: addresses and ids are told apart by both ends. */
export const MiddleText = ({ children, style }: MiddleTextProps): ReactElement => (
  <View style={styles.line}>
    <Text numberOfLines={1} style={[styles.start, style]}>
      {children.slice(0, -END_LENGTH)}
    </Text>
    <Text numberOfLines={1} style={style}>
      {children.slice(-END_LENGTH)}
    </Text>
  </View>
);

const styles = StyleSheet.create({
  line: { flexDirection: 'row', flexShrink: 1 },
  start: { flexShrink: 1 },
});
