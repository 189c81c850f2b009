import type { ChatMessage } from '../../foundation/chatMessage';
import { html2text } from '../../foundation/html';

/** What a message says, without its markup. */
export const plainText = ({ contentType, html, text }: Pick<ChatMessage, 'contentType' | 'html' | 'text'>): string =>
  html || contentType === 'text/html' ? html2text(html || (text ?? '')) : (text ?? '');
