import { memo, type ReactElement, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Dialog, type DialogProps } from 'react-native-paper';
import { phone } from '../../platform/phone';
import { modalStyles } from './modalStyles';
import { useBackButton, useCoveredByKeyboard, useWindowSize } from './screen';
import { ThemedModalSurface } from './ThemedModalSurface';

/** The toolkit's dialog on our own surface, for the toolkit's `Portal`. On iOS it moves up when the keyboard comes. */
export const KeyboardAwareDialog = memo(function KeyboardAwareDialog({
  children,
  ...dialog
}: DialogProps): ReactElement {
  const { visible, dismissable = true, dismissableBackButton = dismissable, onDismiss } = dialog;
  const [cardHeight, setCardHeight] = useState(0);
  useBackButton(visible, () => {
    if (dismissableBackButton) onDismiss?.();
  });
  return (
    <Dialog {...dialog} style={styles.frame}>
      <View onLayout={({ nativeEvent }) => setCardHeight(nativeEvent.layout.height)}>
        <ThemedModalSurface elevation={3} style={[modalStyles.modalSurface, styles.card]}>
          {children}
        </ThemedModalSurface>
      </View>
      {phone.device.os === 'ios' ? <KeyboardSpacer cardHeight={cardHeight} /> : null}
    </Dialog>
  );
});

/** The dialog stands in the middle, so the card rises by half of this. */
function KeyboardSpacer({ cardHeight }: { cardHeight: number }): ReactElement | null {
  const covered = useCoveredByKeyboard();
  const { height } = useWindowSize();
  return covered > 0 ? <View style={{ height: Math.max(0, covered + cardHeight - height / 2) }} /> : null;
}

const styles = StyleSheet.create({
  frame: { backgroundColor: 'transparent', boxShadow: 'none' },
  card: { overflow: 'hidden' },
});
