import { type ReactElement, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { DialogCard } from '../../core/ui/DialogCard';
import { DialogWindow } from '../../core/ui/DialogWindow';
import { Field, type FieldHandle } from '../../core/ui/Field';
import type { ChatMessage } from '../../foundation/chatMessage';

export interface EditMessageModalProps {
  show: boolean;
  close(): void;
  message: ChatMessage | null;
  /** By message id. */
  mediaLabels: ReadonlyMap<string, string>;
  sendEditedMessage(message: ChatMessage, text: string): unknown;
}

/** Changes what a text says, or the caption of a file. */
export const EditMessageModal = ({ message, show, ...others }: EditMessageModalProps): ReactElement => (
  <DialogWindow visible={show} onBack={others.close}>
    {message ? <Form message={message} {...others} /> : null}
  </DialogWindow>
);

type FormProps = Omit<EditMessageModalProps, 'show' | 'message'> & { message: ChatMessage };

function Form({ close, mediaLabels, message, sendEditedMessage }: FormProps): ReactElement {
  const [changedText, changeText] = useState(mediaLabels.get(message._id) ?? message.text ?? '');
  const field = useRef<FieldHandle>(null);
  const isCaption = !!(message.image || message.video);
  const clearText = (): void => {
    changeText('');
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
          autoFocus
          value={changedText}
          onChangeText={changeText}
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
