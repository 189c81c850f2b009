import type { ReactElement, ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { Surface, Text } from 'react-native-paper';
import { modalStyles } from '../../core/ui/modalStyles';
import { useModalColors } from '../../core/ui/paperTheme';

export interface FormCardProps {
  subtitle: string;
  children: ReactNode;
}

/** The ground of the sign-in form. */
export function FormCard({ subtitle, children }: FormCardProps): ReactElement {
  const { isDark } = useModalColors();
  return (
    <Surface elevation={2} style={[styles.card, isDark && modalStyles.nightSurface]}>
      <Text role="heading" style={styles.title}>
        Tesmo
      </Text>
      <Text style={styles.subtitle}>{subtitle}</Text>
      {children}
    </Surface>
  );
}

const styles = StyleSheet.create({
  card: { width: 340, maxWidth: '95%', padding: 20, borderRadius: 16, gap: 12 },
  title: { fontSize: 28, lineHeight: 34, fontWeight: 'bold', textAlign: 'center' },
  subtitle: { marginBottom: 8, fontSize: 16, lineHeight: 22, textAlign: 'center' },
});
