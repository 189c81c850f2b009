import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton, ProgressBar, Text } from 'react-native-paper';
import type { IconName } from '../../../core/ui/icons';
import type { BubbleColors } from './bubbleColors';
import type { TransferView } from './transferView';

export interface MediaAction {
  icon: IconName;
  label: string;
  /** What the message is there for. */
  isFilled?: boolean;
  onPress(): void;
}

export interface MediaLineProps {
  /** What its sender or the phone calls it. */
  caption: string;
  colors: BubbleColors;
  transfer: TransferView | null;
  /** What can be done with it, once nothing is on its way. */
  actions: readonly MediaAction[];
  onMenu(): void;
  onCancel(): void;
}

/** Under a picture or a video, and beside a sound. */
export function MediaLine({ actions, caption, colors, onCancel, onMenu, transfer }: MediaLineProps): ReactElement {
  const button = ({ icon, isFilled = false, label, onPress }: MediaAction): ReactElement => (
    <IconButton
      key={label}
      icon={icon}
      size={22}
      iconColor={isFilled ? 'white' : colors.text}
      {...(isFilled && { containerColor: 'rgba(69, 114, 166, 1)' })}
      accessibilityLabel={label}
      onPress={onPress}
      style={isFilled ? styles.filled : styles.button}
    />
  );
  return (
    <View style={styles.line}>
      {button({ icon: 'dots-vertical', label: 'Message menu', onPress: onMenu })}
      <Text numberOfLines={transfer ? 1 : 4} style={[styles.caption, { color: colors.text }]}>
        {caption.trim()}
      </Text>
      {transfer ? (
        <>
          <View style={styles.progress}>
            <ProgressBar
              {...(transfer.share === null ? { indeterminate: true } : { progress: transfer.share })}
              color="#007AFF"
              style={styles.bar}
            />
            <Text numberOfLines={1} style={[styles.small, { color: colors.time }]}>
              {`${transfer.stage} ${transfer.text}`}
            </Text>
          </View>
          {button({ icon: 'cancel', label: 'Cancel transfer', onPress: onCancel })}
        </>
      ) : (
        actions.map(button)
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', minHeight: 36 },
  caption: { flex: 1, fontSize: 14, lineHeight: 19, letterSpacing: 0, textAlign: 'auto', writingDirection: 'auto' },
  progress: { width: 112, gap: 3 },
  bar: { height: 6, borderRadius: 3, backgroundColor: '#e0e0e0' },
  small: { fontSize: 11, lineHeight: 14, letterSpacing: 0 },
  filled: { width: 40, height: 40, borderRadius: 20 },
  button: { margin: 0, width: 34, height: 34 },
});
