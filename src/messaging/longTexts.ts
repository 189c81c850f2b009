import type { MessageState } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { isFailure } from './messageStateRules';
import { chunkTextForSend, GROUP_IDS } from './textChunks';

export interface TextPart {
  id: string;
  body: string;
}

/**
 * What the server gets of one text. All of it follows from the message's id and text: a second try after a crash sends
 * the same parts under the same ids, and a removal can name them without a record of them. The first part has the id of
 * the message itself, so that replies and removals mean the same message on both sides.
 */
export function partsToSend(id: string, text: string, contentType: string): TextPart[] {
  const pieces = chunkTextForSend(text, contentType, groupOf(id)) ?? [text];
  return pieces.map((body, index) => ({ id: partId(id, index), body }));
}

const groupOf = (id: string): number => Number.parseInt(phone.crypto.sha256(id).slice(0, 8), 16) % GROUP_IDS;
const partId = (id: string, index: number): string =>
  index === 0 ? id : phone.crypto.sha256(`${id} ${index}`).slice(0, 16);

/** The message that the user sees, and how far its parts have come. */
export interface LongText {
  id: string;
  unconfirmed: Set<string>;
  furthest: MessageState;
  failed: boolean;
}

const order: MessageState[] = ['accepted', 'delivered', 'displayed'];

export function followParts(texts: Map<string, LongText>, id: string, parts: TextPart[]): void {
  if (parts.length < 2) return;
  const ids = parts.map((part) => part.id);
  const text: LongText = { id, unconfirmed: new Set(ids), furthest: 'accepted', failed: false };
  for (const part of ids) texts.set(part, text);
}

/**
 * What a report on one part says about the whole: null while other parts may still be lost, and after one has failed.
 * Reports on ordinary messages pass as they are.
 */
export function wholeReport(
  texts: Map<string, LongText>,
  id: string,
  state: MessageState,
): { id: string; state: MessageState } | null {
  const text = texts.get(id);
  if (!text) return { id, state };
  if (text.failed) return null;
  if (isFailure(state)) {
    text.failed = true;
    return { id: text.id, state };
  }
  text.unconfirmed.delete(id);
  if (order.indexOf(state) > order.indexOf(text.furthest)) text.furthest = state;
  return text.unconfirmed.size > 0 ? null : { id: text.id, state: text.furthest };
}
