import { type ReactElement, useEffect, useEffectEvent } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton, Text } from 'react-native-paper';
import { useModalColors } from '../../core/ui/paperTheme';
import { phone } from '../../platform/phone';

const SHOWN_MS = 4000;

export interface FailureNoticeProps {
  message: string;
  close(): void;
}

/** Why something failed, until it was read or the user takes it away. */
export function FailureNotice({ message, close }: FailureNoticeProps): ReactElement {
  const { isDark, danger } = useModalColors();
  const leave = useEffectEvent(close);
  useEffect(() => {
    const reading = phone.timers.after(SHOWN_MS, () => leave());
    return () => phone.timers.cancel(reading);
  }, [message]);
  return (
    <View role="alert" style={[styles.notice, { backgroundColor: isDark ? '#4A2C2C' : '#FDECEA' }]}>
      <Text style={[styles.message, { color: danger }]}>{message}</Text>
      <IconButton icon="close" size={20} iconColor={danger} accessibilityLabel="Dismiss" onPress={close} />
    </View>
  );
}

const styles = StyleSheet.create({
  notice: { flexDirection: 'row', alignItems: 'center', paddingLeft: 12, borderRadius: 8 },
  message: { flex: 1, fontSize: 14, lineHeight: 20 },
});
