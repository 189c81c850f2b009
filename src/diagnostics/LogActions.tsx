import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { DialogButton } from '../core/ui/DialogButton';
import { Icon } from '../core/ui/Icon';
import { useModalColors } from '../core/ui/paperTheme';

export interface LogActionsProps {
  /** Only what was selected is deleted then. */
  hasSelection: boolean;
  devMode: boolean;
  /** Addresses leave the phone under other names. */
  isAnonymous: boolean;
  isSending: boolean;
  setIsAnonymous(is: boolean): void;
  purge(): void;
  sendToSupport(): Promise<void>;
  throwTestCrash(): void;
}

export function LogActions(props: LogActionsProps): ReactElement {
  const { hasSelection, devMode, isAnonymous, isSending, setIsAnonymous, purge, sendToSupport, throwTestCrash } = props;
  const { link, textSecondary } = useModalColors();
  return (
    <View style={styles.rows}>
      <View style={styles.row}>
        <DialogButton
          compact
          destructive
          mode="outlined"
          label={hasSelection ? 'Delete selected' : 'Delete'}
          accessibilityLabel={hasSelection ? 'Delete selected categories' : 'Delete all logs'}
          onPress={purge}
        />
        {hasSelection ? null : (
          <>
            <Pressable
              role="checkbox"
              aria-label="Anonymize toggle"
              aria-checked={isAnonymous}
              onPress={() => setIsAnonymous(!isAnonymous)}
              style={styles.box}
            >
              <Icon name={isAnonymous ? 'checkbox-marked' : 'checkbox-blank-outline'} size={22} color={link} />
              <Text style={styles.label}>Anonymize</Text>
            </Pressable>
            <DialogButton
              compact
              label={isSending ? 'Sending…' : 'Send to support'}
              accessibilityLabel="Request support"
              loading={isSending}
              disabled={isSending}
              onPress={() => void sendToSupport()}
            />
          </>
        )}
      </View>
      {devMode ? (
        <View style={styles.row}>
          <Text style={[styles.note, { color: textSecondary }]}>Developer: verify crash reporting</Text>
          <DialogButton compact mode="outlined" label="Throw test crash" onPress={throwTestCrash} />
        </View>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  rows: { gap: 6, paddingHorizontal: 12, paddingBottom: 10 },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'space-between', gap: 6 },
  box: { flexDirection: 'row', alignItems: 'center', gap: 6, minHeight: 44 },
  label: { fontSize: 13, lineHeight: 18 },
  note: { flexShrink: 1, fontSize: 12, lineHeight: 16 },
});
