import { LOCATION } from '../foundation/contentTypes';
import { html2text } from '../foundation/html';
import { mapServices } from '../foundation/mapServices';
import { isPgpEncryptedBody } from '../foundation/messageBody';
import { textOrEmpty } from '../foundation/outsideInput';
import { jsonObject } from '../location/locationEnvelope';
import { readPosition } from '../location/locationRecords';
import { toBytes } from './exportMessages';
import type { MessageItem } from './exportDataProvider';

const escape = (text: string): string =>
  text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;').replace(/"/g, '&quot;');

const timeOf = ({ unix_timestamp }: MessageItem): string =>
  new Date(Number(unix_timestamp) * 1000).toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });

/** What can be read of it. Where somebody hid, another place stands: it says nothing. */
function wordsOf({ content, content_type, row }: MessageItem): string {
  if (isPgpEncryptedBody(content)) return 'Decryption failed'; // sealed for a key that is lost
  if (content_type === 'text/html') return html2text(content);
  const place = content_type === LOCATION ? readPosition(content)?.value : null;
  if (!place) return content;
  if (jsonObject(row['metadata'])?.['privacyDeferred']) return '📍 Position hidden';
  return `📍 ${mapServices.map}?q=${place.latitude},${place.longitude}`;
}

/** In a room, each message names its own. */
const writerOf = (account: string, contact: string, { direction, sender }: MessageItem): string =>
  textOrEmpty(sender) || (direction === 'outgoing' ? account : contact);

const titleOf = (contact: string, day: string): string => [contact || 'All contacts', day].filter(Boolean).join(' · ');

export function renderChatTxt(
  account: string,
  contact: string,
  day: string,
  items: readonly MessageItem[],
): Uint8Array {
  const lines = items.map(
    (item) => `[${timeOf(item)}] ${writerOf(account, item.contact || contact, item)}: ${wordsOf(item)}`,
  );
  return toBytes(`${titleOf(contact, day)}\n\n${lines.join('\n')}\n`);
}

const style = `:root{color-scheme:light dark;font:16px/1.45 system-ui,Arial,sans-serif}
body{max-width:44em;margin:0 auto;padding:24px 16px}
h1{font-size:20px}
article{width:fit-content;max-width:80%;margin:8px 0;padding:8px 12px;border-radius:12px;background:light-dark(#eef1f6,#2a303b);white-space:pre-wrap;overflow-wrap:anywhere}
article.outgoing{margin-left:auto;background:light-dark(#d6eaf5,#24415c)}
small{display:block;opacity:.65}`;

export function renderChatHtml(
  account: string,
  contact: string,
  day: string,
  items: readonly MessageItem[],
): Uint8Array {
  const title = escape(titleOf(contact, day));
  const messages = items.map((item) => {
    const writer = escape(writerOf(account, item.contact || contact, item));
    const side = item.direction === 'outgoing' ? 'outgoing' : 'incoming';
    return `<article class="${side}"><small>${writer}, ${escape(timeOf(item))}</small>${escape(wordsOf(item))}</article>`;
  });
  return toBytes(
    `<!doctype html><html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">` +
      `<title>${title}</title><style>${style}</style></head><body><h1>${title}</h1>${messages.join('\n')}</body></html>`,
  );
}
