import { type ReactElement, useEffect, useState } from 'react';
import { StyleSheet } from 'react-native';
import { Text, TextInput } from 'react-native-paper';
import { DialogButton } from '../../core/ui/DialogButton';
import { Field } from '../../core/ui/Field';
import { useModalColors } from '../../core/ui/paperTheme';
import { useBelongings } from '../../core/ui/screen';

export interface ServerChooserProps {
  domain: string;
  /** Its configuration is on this phone already. */
  isKnown: boolean;
  isVerified: boolean;
  isDiscovering: boolean;
  /** What came of the check. */
  note: string;
  type(text: string): void;
  verify(): void;
  use(): void;
  scanCode(): void;
}

/** The domain of another server, and the button that first verifies it and then switches to it. */
export function ServerChooser({
  domain,
  isKnown,
  isVerified,
  isDiscovering,
  note,
  type,
  verify,
  use,
  scanCode,
}: ServerChooserProps): ReactElement {
  const { danger, textSecondary } = useModalColors();
  const [selection, leaveToUser] = useCursorAtStart();
  return (
    <>
      <Field
        label="Nuvra server"
        value={domain}
        onFocus={leaveToUser}
        onChangeText={type}
        editable={!isVerified}
        autoCapitalize="none"
        autoCorrect={false}
        inputMode="url"
        {...(selection && { selection })}
        right={
          <TextInput.Icon
            icon="qrcode-scan"
            accessibilityLabel="Scan a QR code"
            forceTextInputFocus={false}
            onPress={scanCode}
          />
        }
      />
      {note ? (
        <Text role="status" style={[styles.note, { color: isVerified ? textSecondary : danger }]}>
          {note}
        </Text>
      ) : null}
      {isKnown ? null : (
        <DialogButton
          label={isVerified ? 'Use domain' : 'Check domain'}
          loading={isDiscovering}
          onPress={isVerified ? use : verify}
          style={styles.button}
        />
      )}
    </>
  );
}

/** Shows the beginning of a long domain when the chooser opens, then leaves the cursor to the user. */
function useCursorAtStart(): [{ start: number; end: number } | null, () => void] {
  const [selection, setSelection] = useState<{ start: number; end: number } | null>(null);
  const owned = useBelongings();
  useEffect(() => {
    owned.after(100, () => setSelection({ start: 0, end: 0 }));
    owned.after(200, () => setSelection(null));
  }, [owned]);
  const leaveToUser = (): void => {
    owned.release();
    setSelection(null);
  };
  return [selection, leaveToUser];
}

const styles = StyleSheet.create({
  note: { textAlign: 'center' },
  button: { width: 180, alignSelf: 'center' },
});
