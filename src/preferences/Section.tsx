import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { useModalColors } from '../core/ui/paperTheme';
import { Separator } from '../core/ui/Separator';

/** Preferences that belong together. */
export const Section = ({ children, title }: { title: string; children: ReactNode }): ReactElement => (
  <View style={styles.section}>
    <Separator />
    <Heading>{title}</Heading>
    {children}
  </View>
);

export const Heading = ({ children }: { children: string }): ReactElement => (
  <Text role="heading" style={styles.title}>
    {children}
  </Text>
);

export function Explanation({ children }: { children: string }): ReactElement {
  const { textSecondary } = useModalColors();
  return <Text style={[styles.explanation, { color: textSecondary }]}>{children}</Text>;
}

const styles = StyleSheet.create({
  section: { gap: 10 },
  title: { marginTop: 4, fontSize: 16, lineHeight: 22, fontWeight: '600' },
  explanation: { fontSize: 13, lineHeight: 18, letterSpacing: 0 },
});
