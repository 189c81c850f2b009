import { type ReactElement, useRef, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text, TextInput } from 'react-native-paper';
import { validateSipPassword } from '../../accounts/signingIn/sipPassword';
import { Field, type FieldHandle } from '../../core/ui/Field';
import { useModalColors } from '../../core/ui/paperTheme';
import { FieldError } from './FieldError';

export interface PasswordFieldProps {
  current: string;
  /** Null until the user begins to change it. */
  changed: string | null;
  /** Why the last one was not taken. */
  refusal: string | null;
  change(password: string): void;
}

/** Shows the account's password on request, and takes another one. */
export function PasswordField({ change, changed, current, refusal }: PasswordFieldProps): ReactElement {
  const [isVisible, setVisible] = useState(false);
  /** Only until it next moves. */
  const [caret, setCaret] = useState<{ start: number; end: number }>();
  const field = useRef<FieldHandle>(null);
  const { textSecondary } = useModalColors();
  const isEditing = changed !== null;
  const error = refusal ?? (changed ? validateSipPassword(changed) : null);

  function begin(): void {
    if (isEditing) return;
    change(current);
    setCaret({ start: current.length, end: current.length });
  }
  return (
    <View>
      <Field
        ref={field}
        label={isEditing ? 'New password' : 'Password'}
        value={changed ?? current}
        onChangeText={change}
        onFocus={begin}
        selection={caret}
        onSelectionChange={() => setCaret(undefined)}
        error={error !== null}
        secureTextEntry={!isVisible}
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete={isEditing ? 'new-password' : 'off'}
        left={
          isEditing ? null : (
            <TextInput.Icon
              icon="pencil-outline"
              accessibilityLabel="Change password"
              onPress={() => field.current?.focus()}
            />
          )
        }
        right={
          <TextInput.Icon
            icon={isVisible ? 'eye-off' : 'eye'}
            accessibilityLabel={isVisible ? 'Hide password' : 'Show password'}
            onPress={() => setVisible(!isVisible)}
          />
        }
      />
      <FieldError>{error}</FieldError>
      {changed === '' ? (
        <Text style={[styles.hint, { color: textSecondary }]}>Min 6 chars · upper · lower · number</Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({ hint: { fontSize: 12, lineHeight: 16, marginTop: 4, marginHorizontal: 12 } });
