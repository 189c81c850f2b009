import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton, ProgressBar, Text } from 'react-native-paper';
import { Icon } from '../../../core/ui/Icon';
import type { IconName } from '../../../core/ui/icons';
import type { ChatMessage } from '../../../foundation/chatMessage';
import { type FileKind, fileKind, withoutAsc } from '../../../foundation/fileKinds';
import type { BubbleColors } from './bubbleColors';
import type { TransferView } from './transferView';

export interface FileBodyProps {
  message: ChatMessage;
  /** What its sender or the phone calls it. */
  caption: string;
  transfer: TransferView | null;
  colors: BubbleColors;
  onDownload(): void;
  onCancel(): void;
  /** Instead of the transfer, for a file that waits to be sent. */
  children?: ReactNode;
}

const icons: Record<FileKind, IconName> = {
  image: 'file-image',
  audio: 'file-music',
  video: 'file-video',
  other: 'file',
};

/** A file: what it is, and where it stands between this phone and the other. */
export function FileBody({ caption, children, colors, message, ...transfer }: FileBodyProps): ReactElement {
  const { filename, filetype, local_url, url } = message.metadata;
  const name = withoutAsc(filename ?? '');
  return (
    <View style={styles.body}>
      <Icon name={icons[fileKind(filename, filetype)]} size={40} color="#8A97A0" />
      <View style={styles.facts}>
        <Text style={[styles.caption, { color: colors.text }]}>{caption.trim()}</Text>
        {name && !caption.includes(name) ? <Text style={[styles.small, { color: colors.time }]}>{name}</Text> : null}
        {children ?? <Transfer canFetch={!local_url && !!url} colors={colors} {...transfer} />}
      </View>
    </View>
  );
}

interface TransferProps extends Pick<FileBodyProps, 'transfer' | 'colors' | 'onDownload' | 'onCancel'> {
  canFetch: boolean;
}

function Transfer({ canFetch, colors, onCancel, onDownload, transfer }: TransferProps): ReactElement | null {
  if (transfer) {
    return (
      <View style={styles.line}>
        <View style={styles.progress}>
          <View style={styles.line}>
            <Text style={[styles.small, { color: colors.time }]}>{transfer.stage}</Text>
            <Text style={[styles.small, { color: colors.time }]}>{transfer.text}</Text>
          </View>
          <ProgressBar
            {...(transfer.share === null ? { indeterminate: true } : { progress: transfer.share })}
            color="#007AFF"
            style={styles.bar}
          />
        </View>
        <IconButton
          icon="cancel"
          size={24}
          iconColor={colors.text}
          accessibilityLabel="Cancel transfer"
          onPress={onCancel}
          style={styles.button}
        />
      </View>
    );
  }
  return canFetch ? (
    <View style={styles.line}>
      <Text style={[styles.small, { color: colors.time }]}>Press to download</Text>
      <IconButton
        icon="download"
        size={24}
        iconColor={colors.text}
        accessibilityLabel="Download"
        onPress={onDownload}
        style={styles.button}
      />
    </View>
  ) : null;
}

const styles = StyleSheet.create({
  body: { flexDirection: 'row', alignItems: 'center', gap: 10, minWidth: 230, paddingVertical: 4 },
  facts: { flex: 1 },
  caption: { fontSize: 16, lineHeight: 22, letterSpacing: 0, textAlign: 'auto', writingDirection: 'auto' },
  small: { fontSize: 13, lineHeight: 18, letterSpacing: 0 },
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' },
  progress: { flex: 1, gap: 4 },
  bar: { height: 6, borderRadius: 3, backgroundColor: '#e0e0e0' },
  button: { margin: -4 },
});
