import type { ChatMessage } from '../../foundation/chatMessage';
import { html2text } from '../../foundation/html';
import { isLocationAction } from '../metadataRecords';

const LONGEST = 100;
const LONGEST_REACTION = 24;

const at = String.raw` at \p{Nd}{1,2}\D\p{Nd}{2}(?:\s\S{1,6})?`;
/** What the app itself notes about shared places and meetings. A person may well write something that begins like it. */
const note = new RegExp(
  `^(?:${[
    `📍 .+'s location sharing expired(?:${at})?`,
    `📍 .+ (?:started|stopped) sharing live location(?:${at})?`,
    `📍 Meet-up with .+ (?:ended|expired)(?:${at})?`,
    `📍 (?:Meet-up|Location) requested${at}`,
    `(?:Meet-up|Location) request by .+${at}`,
    `Meet-up (?:accepted|cancelled|ended|expired)${at}`,
    'Meet-up declined',
    `.+ declined your meet-up request${at}`,
  ].join('|')})$`,
  'u',
);

/** Digits alone are no picture, though they can become one with U+20E3. */
const pictographs =
  /^(?:\p{Extended_Pictographic}|\p{Emoji_Modifier}|\p{Regional_Indicator}|[#*\d]\uFE0F?\u20E3|\u200D|\uFE0F|\s)+$/u;

/** What the list of contacts shows of a message. Null: the one before stays. */
export function previewOf(
  { contentType, html, metadata, text }: ChatMessage,
  { isReply, body = text }: { isReply: boolean; body?: string | null },
): string | null {
  if (!contentType.startsWith('text/') || isAside(metadata)) return null;
  const plain = contentType === 'text/html' ? html2text(html ?? body ?? '') : (body ?? '');
  if (!plain || note.test(plain)) return null;
  if (isReply && plain.length <= LONGEST_REACTION && pictographs.test(plain)) return null;
  return plain.slice(0, LONGEST).replace(/[\uD800-\uDBFF]$/, ''); // no half characters
}

function isAside({ action, isReaction, meetingArrival }: ChatMessage['metadata']): boolean {
  const isRequest = typeof action === 'string' && (isLocationAction(action) || action === 'conference_request');
  return isRequest || isReaction === true || meetingArrival === true;
}
