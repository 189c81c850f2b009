import { fileKind, withoutAsc } from './fileKinds';
import type { FileTransferMetadata } from './fileTransferMetadata';

export const RECORDING_NOT_SAVED = 'The recording could not be saved';

type Captioned = Partial<FileTransferMetadata> & { filename: string };

const CONFERENCE_RECORDING = 'nuvra-conf-recording-';
const callRecordings = ['nuvra-call-recording-', 'audio-recording-'];

/** The words that a file's bubble shows. */
export function beautyFileNameForBubble(file: Captioned, plainName = false): string {
  if (file.preview) return file.duration ? 'Movie' : 'Photo';
  const name = withoutAsc(file.filename);
  const kind = fileKind(name, file.filetype);
  if (kind === 'image') return 'Photo';
  if (kind === 'audio') return soundCaption(file);
  if (kind === 'video') return 'Video';
  if (plainName) return name;
  return file.local_url ? localFileCaption(file, file.local_url) : ` ${name}`;
}

function soundCaption(file: Captioned): string {
  const name = file.filename.toLowerCase();
  if (file.is_conference === true || name.startsWith(CONFERENCE_RECORDING)) return 'Conference recording';
  const isCall = file.call_recording === true || callRecordings.some((start) => name.startsWith(start));
  return isCall ? 'Call recording' : 'Audio recording';
}

function localFileCaption(file: Captioned, localUrl: string): string {
  const name = withoutAsc(file.filename);
  if (name !== file.filename) return localUrl.endsWith('.asc') ? `Decrypt ${name}` : name;
  return file.failed && file.direction === 'outgoing' ? `Upload ${name}` : name;
}

/** What went wrong with a transfer, in words for the user. */
export function getErrorMessage(failure: unknown): string {
  if (typeof failure === 'string') return failure;
  if (typeof failure !== 'object' || !failure) return 'Unknown error';
  const { error, errorCode } = failure as { error?: string | null; errorCode?: number | string | null };
  const text = error || 'Unknown error';
  if (!errorCode) return text;
  return String(errorCode) === '404' ? 'File not found' : `${text} (${errorCode})`;
}
