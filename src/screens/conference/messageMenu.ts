import type { RoomFiles } from '../../conference/visit/RoomFiles';
import { showThemedAlert, type ThemedAlertButton } from '../../core/ui/themedAlert';
import type { ChatMessage } from '../../foundation/chatMessage';
import { html2text } from '../../foundation/html';
import { copyToClipboard } from '../../foundation/texts';
import { phone } from '../../platform/phone';

/** What can be done with one message. */
export function openMessageMenu(message: ChatMessage, files: RoomFiles): void {
  const { contentType, html, metadata, text } = message;
  if (!text) return;
  // Nothing here plays a recording; what others have shared opens by itself.
  const recording = metadata.call_recording && metadata.local_url;
  const buttons: ThemedAlertButton[] = [
    {
      text: 'Copy',
      onPress: () => copyToClipboard(html || contentType === 'text/html' ? html2text(html || text) : text),
    },
    ...(recording ? [{ text: 'Open', onPress: () => openFile(recording) }] : []),
    ...(metadata.transfer_id
      ? [{ text: 'Delete', style: 'destructive' as const, onPress: () => void files.remove(message) }]
      : []),
    { text: 'Cancel', style: 'cancel' },
  ];
  showThemedAlert('Message', text, buttons);
}

export const openFile = (path: string): void =>
  void phone.sharing.view(path, { showOpenWithDialog: true }).catch(() => undefined);
