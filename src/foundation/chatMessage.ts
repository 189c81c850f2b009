import { isImage } from './fileKinds';
import type { FileTransferMetadata } from './fileTransferMetadata';

/** What a screen draws for one message. Built from a library message or a stored row. */
export interface ChatMessage {
  _id: string;
  key: string;
  text?: string | null;
  html?: string | null;
  /** At most one of the three: a local file's address or a data URI. */
  image?: string | null;
  video?: string | null;
  audio?: string | null;
  thumbnail?: string | null;
  /** Degrees. */
  rotation?: number;
  label?: string | null;
  /** Percent of an audio or video file that was played. */
  consumed?: number;
  position?: number;
  playing?: boolean;
  /** For a file the transfer's own record, else whatever came with the message. */
  metadata: Partial<FileTransferMetadata> & Record<string, unknown>;
  contentType: string;
  createdAt: Date;
  direction: 'incoming' | 'outgoing';
  /** The sender of an incoming message; empty for an outgoing one. */
  user: { _id?: string; name?: string };
  system?: boolean;
  sent?: boolean;
  received?: boolean;
  pending?: boolean;
  failed?: boolean;
  pinned?: boolean;
  dispositionNotification?: string[];
  callId?: string | null;
  /** 0 travelled in the open, 1 and 2 sealed, 3 sealed and no key here opens it: its text is not what was written. */
  encrypted?: number;
  /** The message that this one answers. */
  replyId?: string | null;
  related_msg_id?: string | null;
}

/** A picture that is not on the device yet: its place is drawn all the same. */
export function isPendingInlineImage(message: ChatMessage | null | undefined): boolean {
  if (!message || message.image || message.video || message.audio) return false;
  const { filename, filetype, preview, error } = message.metadata ?? {};
  return !preview && !error && isImage(filename, filetype);
}

/** Width by height, so that a list does not jump when the picture comes. */
export function reservedImageAspect({ width = 0, height = 0 }: { width?: number; height?: number }): number {
  const aspect = width / height;
  return width > 0 && height > 0 && Number.isFinite(aspect) && aspect > 0 ? aspect : 1;
}
