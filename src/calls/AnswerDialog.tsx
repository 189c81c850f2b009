import type { ReactElement } from 'react';
import { StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { Dialog } from '../core/ui/Dialog';
import { DialogButton } from '../core/ui/DialogButton';
import type { IconName } from '../core/ui/icons';

export interface RequestModalProps {
  show: boolean;
  close(): void;
  onAccept?(): void;
  onDecline?(): void;
  fromUri?: string | null;
}

interface AnswerDialogProps extends RequestModalProps {
  title: string;
  /** Who asks for what. */
  text: string;
  /** What accepting does. */
  note: string;
  icon: IconName;
  /** For a screen reader: "Accept …". */
  what: string;
}

/** The other side of a call asks for something. Every way out refuses: nobody agrees by accident. */
export function AnswerDialog(props: AnswerDialogProps): ReactElement {
  const { close, icon, note, onAccept, onDecline, show, text, title, what } = props;
  const accept = (): void => {
    onAccept?.();
    close();
  };
  const reject = (): void => {
    onDecline?.();
    close();
  };
  return (
    <Dialog
      visible={show}
      title={title}
      onBack={reject}
      onBackdropPress={reject}
      style={styles.card}
      buttons={
        <>
          <DialogButton mode="outlined" label="Reject" accessibilityLabel={`Reject ${what}`} onPress={reject} />
          <DialogButton icon={icon} label="Accept" accessibilityLabel={`Accept ${what}`} onPress={accept} />
        </>
      }
    >
      <Text style={styles.text}>{text}</Text>
      <Text style={styles.note}>{note}</Text>
    </Dialog>
  );
}

const styles = StyleSheet.create({
  card: { maxWidth: 440 },
  text: { fontSize: 16, lineHeight: 22 },
  note: { fontSize: 12, lineHeight: 17, opacity: 0.75 },
});
