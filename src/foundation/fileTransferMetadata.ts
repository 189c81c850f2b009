import type { SpectrumRecord } from './spectrumRecord';

export interface TransferParty {
  uri: string;
  displayName?: string;
}

/** The record of one file transfer, kept as JSON with its message. The open chat's message holds the very same object. */
export interface FileTransferMetadata {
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

  /** The picked source. */
  path?: string;
  /** The copy in the transfer folder, as a plain path or with "file://". */
  local_url?: string | null;

  preview?: boolean;
  fullSize?: boolean;
  encrypted?: boolean;
  paused?: boolean;
  failed?: boolean;
  error?: string | null;
  purged?: boolean;

  width?: number;
  height?: number;
  /** Seconds. */
  duration?: number;
  rotation?: number;
  thumbnail?: string;
  label?: string;
  b64?: string;

  peaks?: { l: number[]; r: number[] };
  spectrum?: SpectrumRecord;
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
