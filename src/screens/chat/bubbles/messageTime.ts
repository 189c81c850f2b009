import type { ChatMessage } from '../../../foundation/chatMessage';
import { halfDayClockText, twoDigits } from '../../../foundation/clockTexts';
import { LOCATION } from '../../../foundation/contentTypes';
import { formatFileSize } from '../formatFileSize';
import { positionsIn } from '../../location/locationTrail';
import type { ChatRow } from './chatRow';

const BETWEEN = '  •  ';

/** "2 MB  •  3:07 PM": when a message was sent, and what else is known of it in figures. */
export function timeLine(row: ChatRow): string {
  const { createdAt, direction, metadata } = row.currentMessage;
  if (metadata.preview) return '';
  const time = halfDayClockText(createdAt.getHours(), createdAt.getMinutes());
  const [size, duration] = [sizeText(row), durationText(row)];
  const figures = direction === 'incoming' ? [time, size, duration] : [duration, size, time];
  return [positionCount(row), ...figures].filter(Boolean).join(BETWEEN);
}

/** How often those who share their way have told where they are. */
function positionCount({ currentMessage: { _id, contentType, metadata }, locationData }: ChatRow): string {
  if (contentType !== LOCATION || metadata['one_shot']) return '';
  return `↻ ${Math.max(1, positionsIn(locationData[_id]).length)}`;
}

/** A burst of pictures has no one size, unless it is listed by size. */
function sizeText({ currentMessage: { _id, metadata }, imageGroups, orderBy }: ChatRow): string {
  const isHidden = !metadata.filesize || (orderBy !== 'size' && imageGroups.has(_id));
  return isHidden ? '' : formatFileSize(metadata.filesize!);
}

/** "1:05" */
function durationText({ audioDurations, currentMessage: { _id, audio, metadata } }: ChatRow): string {
  const seconds = Math.floor(Number(audio && (audioDurations.get(_id) || metadata.duration)) || 0);
  return seconds > 0 ? `${Math.floor(seconds / 60)}:${twoDigits(seconds % 60)}` : '';
}

/** How far the user's own message has come. A burst of pictures is as far as its newest. */
export function ticks({ currentMessage, imageGroups, messagesById, orderBy }: ChatRow): string {
  if (currentMessage.direction === 'incoming' || orderBy === 'size') return '';
  const newest = imageGroups.get(currentMessage._id)?.at(-1);
  const { failed, pending, received, sent }: ChatMessage = (newest && messagesById.get(newest)) || currentMessage;
  if (failed) return '';
  return `${sent ? '✓' : ''}${received ? '✓' : ''}${pending ? '🕓' : ''}`;
}

/** What the time takes of a text's last line: in small print, no letter is wider. */
export const timeSpace = (row: ChatRow): number => 12 + 6 * timeLine(row).length + 8 * ticks(row).length;
