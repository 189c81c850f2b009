import type { ChatMessage } from '../../../foundation/chatMessage';
import { LOCATION } from '../../../foundation/contentTypes';

export type BodyKind = 'place' | 'file' | 'html' | 'text';

export function bodyKind(message: ChatMessage): BodyKind {
  const { audio, contentType, html, image, metadata, video } = message;
  if (contentType === LOCATION) return 'place';
  if (image || video || audio || metadata.filename) return 'file';
  return html ? 'html' : 'text';
}

/** By its first letter, as screens decide it too. */
const isRightToLeft = (text: string): boolean =>
  /^[^\p{L}]*[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}]/u.test(text);

/** Whether the time may stand in the last line of the text, which ends at the right. */
export const sharesLastLine = (message: ChatMessage): boolean =>
  bodyKind(message) === 'text' && !isRightToLeft(message.text ?? '');
