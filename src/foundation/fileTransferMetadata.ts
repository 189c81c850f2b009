import type { SpectrumRecord } from './spectrumRecord';

export interface TransferParty {
  uri: string;
  displayName?: string;
}

/** What its sender may say. */
export interface AnnouncedFile {
  transfer_id: string;
  /** Ends in ".asc" while the local file is encrypted. */
  filename: string;
  /** MIME type. */
  filetype?: string;
  filesize?: number;
  sender: TransferParty;
  receiver: TransferParty;
  direction?: 'incoming' | 'outgoing';

  /** From the server: address, date, when the file goes there, checksum. */
  url?: string | null;
  timestamp?: string;
  until?: string;
  hash?: string;

  encrypted?: boolean;
  width?: number;
  height?: number;
  /** Seconds. */
  duration?: number;
  rotation?: number;
  label?: string;
  peaks?: { l: number[]; r: number[] };
  spectrum?: SpectrumRecord;
}

/** What only this phone knows, or another one of the same user. */
interface KeptFile {
  /** The picked source. */
  path?: string;
  /** It is a copy for this message alone: moved instead of copied, it is safe at once, and leaves nothing behind. */
  isSpare?: boolean | undefined;
  /** The copy in the transfer folder, as a plain path or with "file://". */
  local_url?: string | null;

  preview?: boolean;
  fullSize?: boolean;
  paused?: boolean;
  failed?: boolean;
  error?: string | null;
  purged?: boolean;

  thumbnail?: string;
  /** Only in rows that were stored long ago. */
  b64?: string;

  /** Percent. */
  position?: number;
  consumed?: number;
  playing?: boolean;

  call_recording?: boolean;
  is_conference?: boolean;
  call_recording_party?: unknown;
  silent_support?: boolean;
  messageId?: string;
}

/** The record of one file transfer, kept as JSON with its message. The open chat's message holds the very same object. */
export type FileTransferMetadata = AnnouncedFile & KeptFile;
