import { type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from 'react-native-paper';
import { Field } from '../../core/ui/Field';
import { useModalColors } from '../../core/ui/paperTheme';
import { phone } from '../../platform/phone';
import { addressKey, isRowInvalid, isTelephoneRow, moved, typedAddress } from './contactFormRules';

export interface AddressRowsProps {
  rows: readonly string[];
  /** As the form opened. One that the user adds stays behind them. */
  initial: readonly string[];
  /** Their conversations hang on the exact form. */
  locked: ReadonlySet<string>;
  defaultDomain: string;
  change(rows: string[]): void;
}

/** All addresses of one contact. The first is the one that is called and written to. */
export function AddressRows({ change, defaultDomain, initial, locked, rows }: AddressRowsProps): ReactElement {
  const [isAdding, setAdding] = useState(false);
  const isLocked = (row: string): boolean => locked.has(addressKey(row));
  const canRise = (row: string, place: number): boolean =>
    place > 0 && initial.some((one) => addressKey(one) === addressKey(row));
  const someCanRise = rows.some(canRise);
  return (
    <>
      {rows.map((row, place) => (
        <View key={place} style={styles.row}>
          {canRise(row, place) ? (
            <IconButton
              icon="chevron-up"
              accessibilityLabel={`Move ${row} up`}
              style={styles.button}
              onPress={() => {
                phone.keyboard.dismiss();
                change(moved(rows, place, place - 1));
              }}
            />
          ) : someCanRise ? (
            <View style={styles.space} />
          ) : null}
          <AddressField
            value={row}
            isLocked={isLocked(row)}
            isInvalid={!isLocked(row) && isRowInvalid(row, defaultDomain)}
            autoFocus={isAdding && place === rows.length - 1}
            change={(text) => change(rows.with(place, typedAddress(text)))}
          />
          {place === 0 ? (
            <IconButton
              icon="plus"
              accessibilityLabel="Add another address"
              style={styles.button}
              onPress={() => {
                setAdding(true);
                change([...rows, '']);
              }}
            />
          ) : isLocked(row) ? (
            <View style={styles.space} />
          ) : (
            <IconButton
              icon="close"
              accessibilityLabel={`Remove ${row || 'the empty address'}`}
              style={styles.button}
              onPress={() => change(rows.toSpliced(place, 1))}
            />
          )}
        </View>
      ))}
    </>
  );
}

export interface AddressFieldProps {
  value: string;
  isLocked: boolean;
  isInvalid?: boolean;
  autoFocus?: boolean;
  change?(text: string): void;
}

export function AddressField({ change, isInvalid = false, isLocked, ...field }: AddressFieldProps): ReactElement {
  const { isDark } = useModalColors();
  const isTelephone = isTelephoneRow(field.value);
  return (
    <Field
      {...field}
      label={isTelephone ? 'Telephone number' : 'SIP address'}
      error={isInvalid}
      editable={!isLocked}
      onChangeText={change}
      inputMode={isTelephone ? 'tel' : 'text'}
      autoCapitalize="none"
      autoCorrect={false}
      autoComplete="off"
      spellCheck={false}
      style={[styles.field, isLocked && { backgroundColor: isDark ? '#2a2a2a' : '#ececec' }]}
    />
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center' },
  field: { flex: 1, minWidth: 0 },
  button: { width: 36, height: 40, margin: 0 },
  space: { width: 36 },
});
