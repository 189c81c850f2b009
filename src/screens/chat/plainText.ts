import type { ChatMessage } from '../../foundation/chatMessage';
import { LOCATION } from '../../foundation/contentTypes';
import { withoutAsc } from '../../foundation/fileKinds';
import { html2text } from '../../foundation/html';
import { decodeReferences } from '../../foundation/htmlReferences';

const beginsLine = /<(?:br|p|div|li|tr|h\d|blockquote|pre)\b/gi;
const beginsCell = /<t[dh]\b/gi;

/** What a message says, line by line, without its markup. */
export function plainText({ contentType, html, text }: Pick<ChatMessage, 'contentType' | 'html' | 'text'>): string {
  if (!html && contentType !== 'text/html') return text ?? '';
  const source = (html || (text ?? '')).replace(/\s+/g, ' ');
  const lines = html2text(source.replace(beginsLine, '\n$&').replace(beginsCell, ' $&')).split('\n');
  return decodeReferences(lines.map((line) => line.trim()).join('\n')).trim();
}

const MOST_QUOTED = 1000;

/** What stands for a message above its answer. A file without a word about it goes by its name. */
export function quotedText(message: ChatMessage): string {
  if (message.contentType === LOCATION) return 'Map';
  return (plainText(message) || withoutAsc(message.metadata.filename ?? '')).slice(0, MOST_QUOTED);
}
