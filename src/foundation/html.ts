import { type HtmlToken, htmlTokens } from './htmlTokens';

/** Takes out what would restyle the page around a message. It leaves scripts in: only `safeHtml` makes HTML safe. */
export function cleanHtml<Value extends string | null | undefined>(html: Value): Value | string {
  return html ? sourceOf(html, (token) => !isPageSetup(token)) : html;
}

/** The text without any tag. Character references stay as written, but for blanks. */
export function html2text(html: string): string {
  return sourceOf(html, (token) => token.kind === 'text').replaceAll('&nbsp;', ' ');
}

export function containsUrl(text?: string | null, html?: string | null): boolean {
  const both = `${text ?? ''} ${html ?? ''}`;
  return /https?:\/\/\S|www\.\S/i.test(both) || bareDomain.test(both);
}

const bareDomain = /[a-z\d]-*\.(?:com|net|org|io|app|co|dev|me|gov|edu|info|ai|xyz)/i;

function isPageSetup(token: HtmlToken): boolean {
  if (token.kind === 'note') return /^<!doctype/i.test(token.source);
  return token.kind === 'style' || ('tag' in token && token.tag === 'meta');
}

function sourceOf(html: string, wanted: (token: HtmlToken) => boolean): string {
  let kept = '';
  for (const token of htmlTokens(html)) if (wanted(token)) kept += token.source;
  return kept;
}
