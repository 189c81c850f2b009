import type { ReactElement } from 'react';
import { View } from 'react-native';
import { Field } from '../../core/ui/Field';
import { isEmailAddress } from '../../foundation/addresses';
import { FieldError } from './FieldError';

export const isEmailAcceptable = (email: string): boolean => email.trim() === '' || isEmailAddress(email);

export function EmailField({ change, value }: { value: string; change(email: string): void }): ReactElement {
  const error = isEmailAcceptable(value) ? null : 'Invalid email address';
  return (
    <View>
      <Field
        label="Email"
        value={value}
        onChangeText={change}
        error={error !== null}
        inputMode="email"
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="off"
      />
      <FieldError>{error}</FieldError>
    </View>
  );
}
