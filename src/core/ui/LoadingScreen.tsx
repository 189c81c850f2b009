import type { ReactElement } from 'react';
import { StyleSheet } from 'react-native';
import { ActivityIndicator, Modal, Portal, Text } from 'react-native-paper';
import { useBackButton } from './screen';

export interface LoadingScreenProps {
  text?: string | null;
  show: boolean;
  orientation?: string;
  isTablet?: boolean;
}

/** Blocks the whole app while it is busy. */
export function LoadingScreen({ text, show }: LoadingScreenProps): ReactElement {
  useBackButton(show, stay);
  return (
    <Portal>
      <Modal visible={show} dismissable={false} contentContainerStyle={styles.content}>
        <ActivityIndicator animating size="large" color="#C62828" />
        {text ? (
          <Text variant="titleLarge" style={styles.text}>
            {text}
          </Text>
        ) : null}
      </Modal>
    </Portal>
  );
}

function stay(): void {}

const styles = StyleSheet.create({
  content: { alignItems: 'center', justifyContent: 'center', gap: 16, padding: 24, boxShadow: 'none' },
  text: { color: 'white', textAlign: 'center' },
});
