import type { ChatMessage } from '../../../foundation/chatMessage';
import { clockText } from '../../../foundation/clockTexts';
import type { TransferProgress } from '../../../transfer/state';

/** A picture or a video in a grid. */
export interface ThumbnailItem {
  id: string;
  message: ChatMessage;
  /** What the tile shows; null while there is nothing. */
  source: string | null;
  /** Degrees. */
  rotation: number;
  /** The file is on this phone. */
  downloaded: boolean;
  /** It is on its way: percent, or null before anything has come. */
  coming: number | null | false;
  isComing: boolean;
}

/** It is on its way to this phone. */
export const isFetched = (transfer: TransferProgress | undefined): boolean =>
  transfer?.stage === 'download' || transfer?.stage === 'decrypt';

export function thumbnailOf(
  message: ChatMessage,
  source: string | null,
  rotation: number,
  transfer: TransferProgress | undefined,
): ThumbnailItem {
  const isComing = isFetched(transfer);
  const downloaded = !!(message.image || message.video);
  const coming = isComing && !downloaded && (transfer?.progress ? percent(transfer.progress) : null);
  return { id: message._id, message, source, rotation, downloaded, coming, isComing };
}

export const percent = (progress: number): number => Math.round(Math.min(100, Math.max(0, progress)));

const units = ['B', 'KB', 'MB', 'GB'] as const;

/** "1.5 KB", "10 KB" */
export function formatSize(bytes: number): string {
  let unit = 0;
  let value = bytes;
  for (; value >= 1024 && unit < units.length - 1; unit++) value /= 1024;
  return `${value.toFixed(value < 10 ? 1 : 0)} ${units[unit]}`;
}

/** "09:05" of today, "5 Mar" of another day. */
export function formatTimestamp(date: Date, now = new Date()): string {
  if (date.toDateString() === now.toDateString()) return clockText(date.getHours(), date.getMinutes());
  return `${date.getDate()} ${date.toLocaleDateString(undefined, { month: 'short' })}`;
}

export type DeliveryMark = '🕓' | '✓' | '✓✓' | '✕';

/** How far one of the user's own files has come; null for those of others. */
export function deliveryMark({
  direction,
  failed,
  metadata,
  pending,
  received,
  sent,
}: ChatMessage): DeliveryMark | null {
  if (direction !== 'outgoing') return null;
  if (failed || metadata.error) return '✕';
  if (received) return '✓✓';
  if (sent) return '✓';
  return pending ? '🕓' : null;
}
