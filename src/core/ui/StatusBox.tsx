import { type ReactElement, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Snackbar, Text } from 'react-native-paper';
import { Icon } from './Icon';
import type { IconName } from './icons';

const levelIcons: Record<string, IconName> = {
  info: 'information-outline',
  danger: 'alert-circle-outline',
  warning: 'alert-octagon-outline',
};

export interface StatusBoxProps {
  level?: string;
  message: string;
  title?: string;
}

/** A line at the lower edge that goes by itself. */
export function StatusBox({ level = '', message, title }: StatusBoxProps): ReactElement {
  const [visible, setVisible] = useState(true);
  const hide = (): void => setVisible(false);
  const icon = levelIcons[level];
  return (
    <Snackbar
      visible={visible}
      duration={5000}
      onDismiss={hide}
      style={styles.bar}
      {...(icon && {
        icon: () => <Icon name={icon} size={20} color="white" />,
        iconAccessibilityLabel: 'Close',
        onIconPress: hide,
      })}
    >
      <Text style={styles.text}>{title ? `${title}: ${message}` : message}</Text>
    </Snackbar>
  );
}

const styles = StyleSheet.create({
  bar: { margin: 8, borderRadius: 8, backgroundColor: '#333' },
  text: { color: 'white', fontSize: 14 },
});
