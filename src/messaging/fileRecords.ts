import { isSameAddress } from '../contacts/conversationRows';
import { type ChatMetadata, parseChatMetadata } from '../foundation/chatMetadata';
import type { AnnouncedFile, FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { isRecord, recordOf, textOf, textOrEmpty } from '../foundation/outsideInput';
import type { SpectrumRecord } from '../foundation/spectrumRecord';
import type { JournalEntry } from '../nuvrartc/types';
import { parsePeaks } from '../transfer/audioPeaks';
import { safeFileName } from './stagedFiles';

/** A message as either road brings it: only the journal knows the server's time. */
export type Arrived = Omit<JournalEntry, 'time'> & Partial<Pick<JournalEntry, 'time'>>;

const onTheWeb = /^(?:http|ws)s?:\/\//i;
const mimeType = /^[\w.+-]+\/[\w.+-]+$/;

const numberOf = (value: unknown): number | null => (Number.isFinite(value) ? (value as number) : null);
const matching =
  (form: RegExp) =>
  (value: unknown): string | null =>
    typeof value === 'string' && form.test(value) ? value : null;

type Said = Omit<AnnouncedFile, 'transfer_id' | 'filename' | 'sender' | 'receiver' | 'direction'>;
/** Everything that is believed of a record. How this phone keeps a file is nobody else's business. */
const readers: { [Field in keyof Said]-?: (value: unknown) => Said[Field] | null } = {
  filetype: matching(mimeType),
  filesize: numberOf,
  url: matching(onTheWeb),
  timestamp: textOf,
  until: textOf,
  hash: textOf,
  encrypted: (value) => (typeof value === 'boolean' ? value : null),
  width: numberOf,
  height: numberOf,
  duration: numberOf,
  rotation: numberOf,
  label: textOf,
  peaks: (value) => {
    const peaks = parsePeaks(value);
    return peaks && { l: peaks.l, r: peaks.r };
  },
  // Whoever draws it reads its fields one by one.
  spectrum: (value) => (isRecord(value) && textOf(value['data']) ? (value as unknown as SpectrumRecord) : null),
};

/** Only the user's own devices know what a recording belongs to. */
function recordingIn({ call_recording, call_recording_party: party }: ChatMetadata): Partial<FileTransferMetadata> {
  const { displayName, uri } = recordOf(party);
  return {
    ...(call_recording === true && { call_recording }),
    ...(textOf(uri) && { call_recording_party: { uri, displayName: textOrEmpty(displayName) } }),
  };
}

/** The record of a file that was received, or sent from another device of the user. Null for what is none. */
export function parseFileRecord(message: Arrived, body: string, account: string): FileTransferMetadata | null {
  const record = parseChatMetadata(body);
  if (!record) return null;
  const { id, receiver, sender } = message;
  const isOwn = isSameAddress(sender.uri, account);
  // A recording from another device of the user counts as sent by the other side of the call.
  const isRecording = 'call_recording_rerouted' in message;
  const said = Object.entries(readers).map(([field, read]) => [field, read(record[field])] as const);
  return {
    ...(Object.fromEntries(said.filter(([, value]) => value !== null)) as Said),
    ...(isOwn || isRecording ? recordingIn(record) : null),
    ...(isRecording && { call_recording: true }),
    transfer_id: id,
    filename: safeFileName(record.filename ?? '', id),
    sender: { uri: sender.uri, displayName: sender.displayName },
    receiver: { uri: receiver },
    direction: isOwn ? 'outgoing' : 'incoming',
  };
}
