import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Dialog } from '../core/ui/Dialog';
import { DialogButton } from '../core/ui/DialogButton';

/** In the phone's own time; a text that is no date stays as it is. */
export function fmtDate(text: string): string {
  const date = new Date(text);
  return !text || Number.isNaN(date.getTime()) ? text : date.toLocaleString();
}

export const counted = (count: number, what: string): string =>
  `${count.toLocaleString()} ${what}${count === 1 ? '' : 's'}`;

interface BackupDialogProps {
  show: boolean;
  title: string;
  /** Where there is none. */
  empty: string;
  close(): void;
  children: ReactNode[];
}

export const BackupDialog = ({ show, title, empty, close, children }: BackupDialogProps): ReactElement => (
  <Dialog
    visible={show}
    title={title}
    onBack={close}
    onBackdropPress={close}
    buttons={<DialogButton mode="text" label="Close" onPress={close} />}
  >
    {children.flat().some(Boolean) ? children : <Text style={styles.empty}>{empty}</Text>}
  </Dialog>
);

export interface CardButton {
  label: string;
  isFilled: boolean;
  isBusy: boolean;
  disabled: boolean;
  press(): void;
}

interface BackupCardProps {
  date: string;
  /** What it holds. */
  line: string;
  newCount: number | null;
  button: CardButton;
  children?: ReactNode;
}

/** One backup. Cards are dark by day too, so that they stand out from everything that is alive. */
export const BackupCard = ({ date, line, newCount, button, children }: BackupCardProps): ReactElement => (
  <View style={styles.card} role="listitem" aria-label={date}>
    <View style={styles.row}>
      <View style={styles.words}>
        <Text style={styles.date}>{date}</Text>
        <Text style={styles.grey}>
          {line}
          {newCount === null ? null : (
            <>
              {' · '}
              <Text style={styles.green}>{`${newCount.toLocaleString()} new`}</Text>
            </>
          )}
        </Text>
      </View>
      <DialogButton
        compact
        mode={button.isFilled ? 'contained' : 'outlined'}
        textColor="#FFFFFF"
        label={button.label}
        loading={button.isBusy}
        disabled={button.disabled}
        onPress={button.press}
        style={button.disabled && styles.disabled}
        labelStyle={button.disabled && styles.disabledLabel}
      />
    </View>
    {children}
  </View>
);

export const Good = ({ children }: { children: string }): ReactElement => (
  <Text role="status" style={styles.green}>
    {children}
  </Text>
);
export const Bad = ({ children }: { children: string }): ReactElement => (
  <Text role="alert" style={styles.red}>
    {children}
  </Text>
);
export const Plain = ({ children }: { children: string }): ReactElement => <Text style={styles.grey}>{children}</Text>;

const styles = StyleSheet.create({
  empty: { paddingVertical: 24, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  card: { gap: 6, padding: 12, borderWidth: 1, borderRadius: 10, borderColor: '#28324a', backgroundColor: '#0c1220' },
  row: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  words: { flex: 1, minWidth: 0 },
  date: { fontSize: 15, lineHeight: 21, color: '#e8edf6' },
  grey: { fontSize: 13, lineHeight: 18, color: '#8a97b0' },
  green: { fontSize: 13, lineHeight: 18, fontWeight: '700', color: '#2bd9a4' },
  red: { fontSize: 13, lineHeight: 18, color: '#ff5d6c' },
  disabled: { backgroundColor: '#1c2438' },
  /** By day, a disabled button would write in black. */
  disabledLabel: { color: '#8a97b0' },
});
