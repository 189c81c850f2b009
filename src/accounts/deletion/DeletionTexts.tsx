import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { useModalColors } from '../../core/ui/paperTheme';

export const Statement = ({ children }: { children: ReactNode }): ReactElement => (
  <Text style={styles.statement}>{children}</Text>
);

export const Bold = ({ children }: { children: ReactNode }): ReactElement => (
  <Text style={styles.bold}>{children}</Text>
);

export const Bullets = ({ lines }: { lines: string[] }): ReactElement => (
  <View style={styles.bullets}>
    {lines.map((line) => (
      <Text key={line} style={styles.bullet}>
        • {line}
      </Text>
    ))}
  </View>
);

export function Warning({ children }: { children: ReactNode }): ReactElement {
  const { danger } = useModalColors();
  return <Text style={[styles.warning, { color: danger }]}>{children}</Text>;
}

const styles = StyleSheet.create({
  statement: { fontSize: 16, lineHeight: 23, textAlign: 'center' },
  bold: { fontSize: 16, lineHeight: 23, fontWeight: 'bold' },
  bullets: { gap: 4 },
  bullet: { fontSize: 14, lineHeight: 20 },
  warning: { fontSize: 14, lineHeight: 20 },
});
