import type { ReactElement, ReactNode } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../core/ui/Icon';
import type { IconName } from '../../core/ui/icons';
import { useModalColors } from '../../core/ui/paperTheme';

export interface DeletionChoiceProps {
  icon: IconName;
  title: string;
  description: string;
  /** Where the title alone doesn't say enough. */
  accessibilityLabel?: string;
  isLink?: boolean;
  disabled?: boolean;
  onPress(): void;
  /** Stays at full strength in a disabled card, and can be used there. */
  children?: ReactNode;
}

/** A way to delete the account, to be pressed. */
export function DeletionChoice({
  icon,
  title,
  description,
  accessibilityLabel = title,
  isLink = false,
  disabled = false,
  onPress,
  children,
}: DeletionChoiceProps): ReactElement {
  const { isDark, link, panel, textSecondary } = useModalColors();
  return (
    <View style={[styles.card, { backgroundColor: panel }]}>
      <Pressable
        role={isLink ? 'link' : 'button'}
        aria-label={accessibilityLabel}
        disabled={disabled}
        onPress={onPress}
        style={({ pressed }) => [styles.choice, pressed && { backgroundColor: isDark ? '#484848' : '#DFE5EB' }]}
      >
        <Icon name={icon} size={28} color={link} />
        <View style={[styles.texts, disabled && styles.dimmed]}>
          <Text style={styles.title}>{title}</Text>
          <Text style={[styles.description, { color: textSecondary }]}>{description}</Text>
        </View>
      </Pressable>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  card: { borderRadius: 10, overflow: 'hidden' },
  choice: { flexDirection: 'row', gap: 14, padding: 14 },
  texts: { flex: 1, gap: 4 },
  dimmed: { opacity: 0.55 },
  title: { fontSize: 16, lineHeight: 22, fontWeight: 'bold' },
  description: { fontSize: 13, lineHeight: 18 },
});
