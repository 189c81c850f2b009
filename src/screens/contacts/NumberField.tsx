import { type Dispatch, type ReactElement, type SetStateAction, useState } from 'react';
import { View } from 'react-native';
import { validateCallerId } from '../../accounts/callerIds';
import { Field } from '../../core/ui/Field';
import { FieldError } from './FieldError';

export interface NumberFieldProps {
  value: string;
  change: Dispatch<SetStateAction<string>>;
  readDevicePhoneNumber(): Promise<string>;
}

/** The number that people see who are called on the telephone network. */
export function NumberField({ change, readDevicePhoneNumber, value }: NumberFieldProps): ReactElement {
  const [isAsked, setAsked] = useState(false);
  const error = validateCallerId(value);

  /** Most want the phone's own number. What the user types meanwhile stays. */
  async function proposeOwnNumber(): Promise<void> {
    if (isAsked || value) return;
    setAsked(true);
    const own = await readDevicePhoneNumber().catch(() => '');
    change((typed) => typed || own);
  }
  return (
    <View>
      <Field
        label="Mobile number"
        value={value}
        onChangeText={change}
        onFocus={() => void proposeOwnNumber()}
        error={error !== null}
        inputMode="tel"
        autoCapitalize="none"
        autoCorrect={false}
        autoComplete="tel"
      />
      <FieldError>{error}</FieldError>
    </View>
  );
}
