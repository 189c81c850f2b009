import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Icon } from '../../../core/ui/Icon';
import { TouchMargin } from '../../../core/ui/TouchMargin';

/** Above a message that did not go out, or could not be opened. */
export const FailureMarks = ({ onResend }: { onResend: (() => void) | null }): ReactElement => (
  <View style={styles.marks}>
    <View role="img" aria-label="Message failed to send">
      <Icon name="alert-circle" size={21} color="#e74c3c" />
    </View>
    {onResend ? (
      <Pressable role="button" aria-label="Resend message" onPress={onResend} style={styles.resend}>
        <TouchMargin by={10} />
        <Icon name="refresh" size={15} color="white" />
      </Pressable>
    ) : null}
  </View>
);

const styles = StyleSheet.create({
  marks: {
    zIndex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 12,
    marginBottom: 4,
  },
  resend: {
    width: 23,
    height: 23,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 12,
    backgroundColor: 'rgba(0,0,0,0.4)',
  },
});
