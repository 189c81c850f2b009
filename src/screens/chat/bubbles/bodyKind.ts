import { type ChatMessage, isPendingInlineImage } from '../../../foundation/chatMessage';
import { LOCATION } from '../../../foundation/contentTypes';

export type BodyKind = 'place' | 'image' | 'video' | 'audio' | 'file' | 'html' | 'text';

export function bodyKind(message: ChatMessage): BodyKind {
  const { audio, contentType, html, image, metadata, video } = message;
  if (contentType === LOCATION) return 'place';
  if (image || isPendingInlineImage(message)) return 'image';
  if (video) return 'video';
  if (audio) return 'audio';
  if (metadata.filename) return 'file';
  return html ? 'html' : 'text';
}

/** By its first letter, as screens decide it too. */
const isRightToLeft = (text: string): boolean =>
  /^[^\p{L}]*[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}\p{Script=Nko}]/u.test(text);

/** Whether the time may stand in the last line of the text, which ends at the right. */
export const sharesLastLine = (message: ChatMessage): boolean =>
  bodyKind(message) === 'text' && !isRightToLeft(message.text ?? '');
