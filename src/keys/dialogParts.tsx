import { type ReactElement, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Text, TextInput } from 'react-native-paper';
import { Field, type FieldProps } from '../core/ui/Field';
import { useModalColors } from '../core/ui/paperTheme';

export const Explanation = ({ children }: { children: string }): ReactElement => (
  <Text style={styles.text}>{children}</Text>
);

/** What came of the last try. */
export function Outcome({ children, isGood = false }: { children: string; isGood?: boolean }): ReactElement | null {
  const { danger } = useModalColors();
  if (!children) return null;
  return (
    <Text role="status" style={[styles.text, !isGood && { color: danger }]}>
      {children}
    </Text>
  );
}

/** For whatever closes a private key. */
export function CodeField(
  field: Pick<FieldProps, 'label' | 'value' | 'onChangeText' | 'onSubmitEditing'>,
): ReactElement {
  const [isVisible, setVisible] = useState(false);
  return (
    <Field
      {...field}
      secureTextEntry={!isVisible}
      autoCapitalize="none"
      autoCorrect={false}
      autoComplete="off"
      returnKeyType="go"
      right={
        <TextInput.Icon
          icon={isVisible ? 'eye-off' : 'eye'}
          accessibilityLabel={isVisible ? 'Hide code' : 'Show code'}
          onPress={() => setVisible(!isVisible)}
        />
      }
    />
  );
}

const styles = StyleSheet.create({
  text: { fontSize: 16, lineHeight: 22, textAlign: 'center' },
});
