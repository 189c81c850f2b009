import { isSameAddress } from '../contacts/conversationRows';
import { userPart } from '../foundation/addressParts';
import type { ChatMessage } from '../foundation/chatMessage';
import { appendLeadingZeroes } from '../foundation/log';
import { beautyFileNameForBubble } from '../foundation/fileCaptions';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { phone } from '../platform/phone';
import { isSupportLog } from './supportLogs';

/** Under these the app writes to support by itself. */
export const reportSubjects = { crash: 'Crash report', notResponding: 'ANR report' };

/**
 * What the app sends by itself: the user's other devices know it only by what it is. Who asks for help sends other words
 * before the log.
 */
export const isSupportReport = (
  receiver: string,
  { metadata, text }: Pick<ChatMessage, 'metadata' | 'text'>,
): boolean =>
  isSameAddress(receiver, phone.deployment.supportAddress) &&
  (Object.values(reportSubjects).includes(text ?? '') || isSupportLog(metadata.filename));

/** Under such a name, a chat opens the file in the log viewer. */
export function supportFileName(account: string, at: Date): string {
  const day = [at.getFullYear(), at.getMonth() + 1, at.getDate()].map(appendLeadingZeroes).join('-');
  const time = [at.getHours(), at.getMinutes(), at.getSeconds()].map(appendLeadingZeroes).join('-');
  const user = userPart(account).replace(/[^A-Za-z0-9._-]/g, '');
  return `${day}_${time}-nuvra-logs${user ? `-${user}` : ''}.txt`;
}

const outgoing = (id: string, text: string, contentType: string): ChatMessage => ({
  _id: id,
  key: id,
  text,
  createdAt: new Date(),
  direction: 'outgoing',
  contentType,
  metadata: {},
  user: {},
});

export const requestMessage = (subject: string, silent: boolean): ChatMessage => ({
  ...outgoing(phone.crypto.uuid(), subject, 'text/plain'),
  metadata: silent ? { silent_support: true } : {},
});

export function fileMessage(
  file: Pick<FileTransferMetadata, 'path' | 'filename' | 'filesize'>,
  sender: string,
  receiver: string,
  silent: boolean,
  contentType: string,
): ChatMessage {
  const transfer: FileTransferMetadata = {
    ...file,
    sender: { uri: sender },
    receiver: { uri: receiver },
    transfer_id: phone.crypto.uuid(),
    direction: 'outgoing',
    filetype: 'text/plain',
    ...(silent ? { silent_support: true } : {}),
  };
  return {
    ...outgoing(transfer.transfer_id, beautyFileNameForBubble(transfer), contentType),
    metadata: transfer as ChatMessage['metadata'],
  };
}
