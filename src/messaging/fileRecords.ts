import { isSameAddress } from '../contacts/conversationRows';
import { parseChatMetadata } from '../foundation/chatMetadata';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import type { JournalEntry, Message } from '../nuvrartc/types';
import { safeFileName } from './stagedFiles';

/** How this phone keeps a file is nobody else's business: a path from outside could name any file. */
export const ownFields = ['local_url', 'path', 'thumbnail', 'error', 'failed', 'paused', 'preview', 'purged'] as const;
/** Only the user's own devices know what a recording belongs to. */
const recordingFields = ['call_recording', 'call_recording_party'] as const;
const onTheWeb = /^(?:http|ws)s?:\/\//i;

/** The record of a file that was received, or sent from another device of the user. Null for what is none. */
export function parseFileRecord(
  message: Message | JournalEntry,
  body: string,
  account: string,
): FileTransferMetadata | null {
  const record = parseChatMetadata(body);
  if (!record) return null;
  const { id, receiver, sender } = message;
  const isOwn = isSameAddress(sender.uri, account);
  // A recording from another device of the user counts as sent by the other side of the call.
  const isRecording = 'call_recording_rerouted' in message;
  for (const field of isOwn || isRecording ? ownFields : [...ownFields, ...recordingFields]) delete record[field];
  if (typeof record.url !== 'string' || !onTheWeb.test(record.url)) delete record.url;
  return {
    ...record,
    ...(isRecording && { call_recording: true }),
    transfer_id: id,
    filename: safeFileName(record.filename ?? '', id),
    sender: { uri: sender.uri, displayName: sender.displayName },
    receiver: { uri: receiver },
    direction: isOwn ? 'outgoing' : 'incoming',
  };
}
