import type { ReactElement } from 'react';
import { type StyleProp, StyleSheet, type TextStyle, View } from 'react-native';
import { Text } from 'react-native-paper';

export interface NuvraAppbarContentProps {
  title: string;
  subtitle: string;
  titleStyle?: StyleProp<TextStyle>;
  subtitleStyle?: StyleProp<TextStyle>;
}

/** A bar's title over its subtitle, as wide as the buttons beside them leave room for. */
export const NuvraAppbarContent = ({
  title,
  subtitle,
  titleStyle,
  subtitleStyle,
}: NuvraAppbarContentProps): ReactElement => (
  <View style={styles.content}>
    <Text role="heading" numberOfLines={1} style={[styles.title, titleStyle]}>
      {title}
    </Text>
    <Text role="status" numberOfLines={1} style={[styles.subtitle, subtitleStyle]}>
      {subtitle}
    </Text>
  </View>
);

const styles = StyleSheet.create({
  content: { flex: 1, minWidth: 0, justifyContent: 'center' },
  title: { fontSize: 16, lineHeight: 21, fontWeight: 'bold', color: 'white', writingDirection: 'auto' },
  subtitle: { fontSize: 12, lineHeight: 16, color: 'white', writingDirection: 'auto' },
});
