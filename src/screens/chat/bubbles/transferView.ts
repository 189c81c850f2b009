import type { ChatMessage } from '../../../foundation/chatMessage';
import type { TransferProgress } from '../../../transfer/state';

export interface TransferView {
  /** "Uploading..." */
  stage: string;
  /** "40%"; "…" before the first bytes have gone. */
  text: string;
  /** Up to 1; null before that. */
  share: number | null;
}

/** What a bubble tells of the way of its file; null when it has none to go. */
export function transferView(
  { direction, pending }: ChatMessage,
  transfer: TransferProgress | undefined,
): TransferView | null {
  if (!transfer || !(transfer.progress < 100)) return null;
  const { progress, stage } = transfer;
  // A file that has left says no more about it, but one's own may also come back, from another device.
  const isComing = stage === 'download' || stage === 'decrypt';
  if (direction !== 'incoming' && !pending && !isComing) return null;
  return {
    stage: `${stage.charAt(0).toUpperCase()}${stage.slice(1)}ing...`,
    text: progress === 0 ? '…' : `${Math.round(progress)}%`,
    share: progress === 0 ? null : progress / 100,
  };
}
