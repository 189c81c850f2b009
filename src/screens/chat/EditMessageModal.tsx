import { type ReactElement, useEffect, useEffectEvent, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { DialogWindow } from '../../core/ui/DialogWindow';
import { Field, type FieldHandle } from '../../core/ui/Field';
import { useBelongings } from '../../core/ui/screen';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { Draft } from '../../messaging/fields';
import { plainText } from './plainText';

export interface EditMessageModalProps {
  close(): void;
  /** Null as long as none is edited. */
  message: ChatMessage | null;
  /** By message id: a call may take the dialog away. */
  drafts: Map<string, Draft>;
  /** By message id. */
  mediaLabels: ReadonlyMap<string, string>;
  sendEditedMessage(message: ChatMessage, text: string): unknown;
}

/** The dialog has faded in by then. */
const FOCUS_AFTER_MS = 250;
const FORCED_FOR_MS = 80;

/** Changes what a text says, or the caption of a file. */
export const EditMessageModal = ({ message, ...others }: EditMessageModalProps): ReactElement => (
  <DialogWindow visible={message !== null} onBack={others.close}>
    {message ? <Form message={message} {...others} /> : null}
  </DialogWindow>
);

type FormProps = Omit<EditMessageModalProps, 'message'> & { message: ChatMessage };

function Form({ close, drafts, mediaLabels, message, sendEditedMessage }: FormProps): ReactElement {
  const [changedText, changeText] = useState(
    drafts.get(message._id)?.text ?? mediaLabels.get(message._id) ?? plainText(message),
  );
  const [selection, select] = useState<{ start: number; end: number }>();
  const field = useRef<FieldHandle>(null);
  const owned = useBelongings();
  const focusEnd = useEffectEvent(() => {
    if (!field.current || field.current.isFocused()) return; // the user was faster
    field.current.focus();
    select({ start: changedText.length, end: changedText.length });
    owned.after(FORCED_FOR_MS, () => select(undefined));
  });
  useEffect(() => void owned.after(FOCUS_AFTER_MS, () => focusEnd()), [owned]);
  const isCaption = !!(message.image || message.video);
  const write = (text: string): void => {
    changeText(text);
    drafts.set(message._id, { text, replyingTo: null });
  };
  const clearText = (): void => {
    write('');
    field.current?.focus();
  };
  const saveMessage = (): void => {
    void sendEditedMessage(message, changedText);
    close();
  };
  return (
    <DialogCard
      title={isCaption ? 'Edit caption' : 'Edit message'}
      buttons={
        <>
          <DialogButton mode="outlined" icon="cancel" label="Cancel" onPress={close} />
          <DialogButton icon="content-save" label="Save" onPress={saveMessage} />
        </>
      }
    >
      <View>
        <Field
          ref={field}
          label={isCaption ? 'Caption' : 'Message'}
          multiline
          value={changedText}
          onChangeText={write}
          {...(selection && { selection })}
          style={styles.field}
        />
        {changedText ? (
          <IconButton icon="close" size={18} accessibilityLabel="Clear text" onPress={clearText} style={styles.clear} />
        ) : null}
      </View>
    </DialogCard>
  );
}

const styles = StyleSheet.create({
  field: { height: 120 },
  clear: { position: 'absolute', top: 0, right: 0, margin: 0 },
});
