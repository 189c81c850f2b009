import { isSameAddress } from '../contacts/conversationRows';
import { userPart } from '../foundation/addressParts';
import type { ChatMessage } from '../foundation/chatMessage';
import { appendLeadingZeroes } from '../foundation/log';
import { beautyFileNameForBubble } from '../foundation/fileCaptions';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { phone } from '../platform/phone';

const reports = new Set(['Crash report', 'ANR report']);
const LOG_NAME = /^[\d_-]+-nuvra-logs(-[\w.-]+)?\.txt(\.asc)?$/;

/**
 * The user's other devices know only by what it is that nobody has asked for it. Who asks for help sends words of their own
 * before the log.
 */
export const isSupportReport = (
  receiver: string,
  { metadata, text }: Pick<ChatMessage, 'metadata' | 'text'>,
): boolean =>
  isSameAddress(receiver, phone.deployment.supportAddress) &&
  (reports.has(text ?? '') || LOG_NAME.test(metadata.filename ?? ''));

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
