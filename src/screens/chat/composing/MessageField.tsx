import type { ReactElement, RefObject } from 'react';
import { StyleSheet, TextInput, type TextStyle } from 'react-native';
import { phone } from '../../../platform/phone';
import { composerColors } from './composerColors';

export interface MessageFieldProps {
  field: RefObject<TextInput | null>;
  text: string;
  placeholder: string;
  isEditable: boolean;
  onChange(text: string): void;
  onSend(): void;
  onFocus(): void;
}

/** Grows with its text, up to a few lines. On a computer's keyboard Enter sends, and Shift+Enter begins a new line. */
export function MessageField({
  field,
  isEditable,
  onChange,
  onSend,
  text,
  ...others
}: MessageFieldProps): ReactElement {
  const colors = composerColors();
  return (
    <TextInput
      ref={field}
      {...others}
      multiline
      aria-label="Message"
      value={text}
      readOnly={!isEditable}
      placeholderTextColor={colors.hint}
      submitBehavior="newline"
      onChangeText={onChange}
      onKeyPress={(event) => {
        if (!isSendKey(event.nativeEvent)) return;
        event.preventDefault();
        onSend();
      }}
      style={[styles.field, { color: colors.text }]}
    />
  );
}

/** The Enter key also ends a word that is put together from several keys. */
function isSendKey(pressed: { key: string; shiftKey?: boolean; isComposing?: boolean }): boolean {
  return pressed.key === 'Enter' && !pressed.shiftKey && !pressed.isComposing && phone.keyboard.isPhysical();
}

/** A phone's own text fields grow by themselves; a browser's have to be told. */
const growing = { fieldSizing: 'content', scrollPaddingBlock: 12 } as TextStyle;

const styles = StyleSheet.create({
  field: {
    flex: 1,
    minHeight: 44,
    maxHeight: 124,
    paddingVertical: 12,
    paddingRight: 12,
    fontSize: 16,
    lineHeight: 20,
    outlineWidth: 0,
    outlineStyle: 'solid',
    ...growing,
  },
});
