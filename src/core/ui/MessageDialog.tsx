import type { ReactElement, ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { Dialog } from './Dialog';
import { useWindowSize } from './screen';

export interface MessageDialogProps {
  visible: boolean;
  title: string;
  message: string;
  buttons: ReactNode;
  onBack(): void;
}

/** A few words and what to answer. A tap beside it does nothing: it wants an answer. */
export function MessageDialog({ message, ...dialog }: MessageDialogProps): ReactElement {
  const { width } = useWindowSize();
  return (
    <Dialog {...dialog} width={Math.min(480, 0.9 * (width - 32))}>
      {message ? <Text style={styles.message}>{message}</Text> : null}
    </Dialog>
  );
}

const styles = StyleSheet.create({ message: { fontSize: 15, lineHeight: 22, textAlign: 'center' } });
