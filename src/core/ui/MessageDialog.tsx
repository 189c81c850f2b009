import type { ReactElement, ReactNode } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { Dialog } from './Dialog';

export interface MessageDialogProps {
  visible: boolean;
  title: string;
  message: string;
  buttons: ReactNode;
  onBack(): void;
}

/** A few words and what to answer. A tap beside it does nothing: it wants an answer. */
export const MessageDialog = ({ message, ...dialog }: MessageDialogProps): ReactElement => (
  <Dialog {...dialog} style={styles.card}>
    {message ? <Text style={styles.message}>{message}</Text> : null}
  </Dialog>
);

const styles = StyleSheet.create({
  card: { width: '90%', maxWidth: 480 },
  message: { fontSize: 15, lineHeight: 22, textAlign: 'center' },
});
