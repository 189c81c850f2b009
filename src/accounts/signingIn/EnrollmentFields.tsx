import { type ReactElement, useRef, useState } from 'react';
import { TextInput } from 'react-native-paper';
import { Field, type FieldHandle, type FieldProps } from '../../core/ui/Field';
import { useFirstField } from '../../core/ui/useFirstField';
import { type EnrollmentForm, enrollmentFields, isRecoveryEmail } from './enrollment';

export interface EnrollmentFieldsProps {
  form: EnrollmentForm;
  change(form: EnrollmentForm): void;
  disabled: boolean;
}

const plain = { autoCapitalize: 'none', autoCorrect: false } as const;

export function EnrollmentFields({ form, change, disabled }: EnrollmentFieldsProps): ReactElement {
  const username = useFirstField();
  const password = useRef<FieldHandle>(null);
  const confirmation = useRef<FieldHandle>(null);
  const [isPasswordVisible, setPasswordVisible] = useState(false);

  const field = (name: keyof EnrollmentForm): Pick<FieldProps, 'value' | 'disabled' | 'onChangeText'> => ({
    value: form[name],
    disabled,
    onChangeText: (typed) => change({ ...form, [name]: enrollmentFields[name](typed) }),
  });
  const eye = (
    <TextInput.Icon
      icon={isPasswordVisible ? 'eye-off' : 'eye'}
      accessibilityLabel={isPasswordVisible ? 'Hide password' : 'Show password'}
      onPress={() => setPasswordVisible(!isPasswordVisible)}
    />
  );

  return (
    <>
      <Field
        {...field('username')}
        {...plain}
        ref={username}
        label="Username"
        autoComplete="off"
        returnKeyType="next"
        submitBehavior="submit"
        onSubmitEditing={() => password.current?.focus()}
      />
      <Field
        {...field('email')}
        {...plain}
        label="Email for password recovery"
        inputMode="email"
        returnKeyType="next"
        submitBehavior="submit"
        onSubmitEditing={() => isRecoveryEmail(form.email) && username.current?.focus()}
        right={
          form.email ? (
            <TextInput.Icon
              icon="close"
              accessibilityLabel="Clear email"
              onPress={() => change({ ...form, email: '' })}
            />
          ) : null
        }
      />
      <Field
        {...field('password')}
        {...plain}
        ref={password}
        label="Password"
        secureTextEntry={!isPasswordVisible}
        autoComplete="off"
        returnKeyType="next"
        submitBehavior="submit"
        onSubmitEditing={() => confirmation.current?.focus()}
        right={eye}
      />
      <Field
        {...field('password2')}
        {...plain}
        ref={confirmation}
        label="Confirm password"
        secureTextEntry={!isPasswordVisible}
        autoComplete="off"
        returnKeyType="done"
        right={eye}
      />
    </>
  );
}
