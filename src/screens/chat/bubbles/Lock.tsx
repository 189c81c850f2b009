import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../core/ui/Icon';
import type { ChatMessage } from '../../../foundation/chatMessage';
import { FILE, isText } from '../../../foundation/contentTypes';
import type { ChatRow } from './chatRow';

/** "lock-off": anybody on the way could read it. */
export type LockKind = 'lock' | 'lock-off';

interface LockProps {
  lock: LockKind;
  isFile: boolean;
  isMine: boolean;
}

export const Lock = ({ isFile, isMine, lock }: LockProps): ReactElement => (
  <View
    role="img"
    aria-label={`${lock === 'lock' ? 'Encrypted' : 'Unencrypted'} ${isFile ? 'file' : 'message'}`}
    style={isMine && isFile && styles.atLeft}
  >
    <Icon name={lock} size={11} color={lock === 'lock' ? '#2ecc71' : 'rgba(0,0,0,0.35)'} />
  </View>
);

export function lockOf({ currentMessage, isRoom }: Pick<ChatRow, 'currentMessage' | 'isRoom'>): LockKind | null {
  return currentMessage.contentType === FILE ? lockOfFile(currentMessage.metadata) : lockOfText(currentMessage, isRoom);
}

/** What waits to be sent has not travelled yet. */
function lockOfFile({ encrypted, filename, preview, url }: ChatMessage['metadata']): LockKind | null {
  if (preview) return null;
  return encrypted === true || [url, filename].some((name) => String(name).endsWith('.asc')) ? 'lock' : 'lock-off';
}

/** Only one that has left, or come, in the open. */
function lockOfText({ contentType, encrypted, failed, pending }: ChatMessage, isRoom: boolean): LockKind | null {
  return isText(contentType) && encrypted === 0 && !pending && !failed && !isRoom ? 'lock-off' : null;
}

const styles = StyleSheet.create({
  atLeft: { marginRight: 'auto' },
});
