import type { ReactElement } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { useModalColors } from '../../core/ui/paperTheme';

/** Below the field that it is about. */
export function FieldError({ children }: { children: string | null }): ReactElement | null {
  const { danger } = useModalColors();
  return children ? (
    <Text role="alert" style={[styles.error, { color: danger }]}>
      {children}
    </Text>
  ) : null;
}

const styles = StyleSheet.create({ error: { fontSize: 12, lineHeight: 16, marginTop: 4, marginHorizontal: 12 } });
