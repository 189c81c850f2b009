import { decodeReferences } from './htmlReferences';

/** Each holds its own piece of the source; together they are the whole text. */
export type HtmlToken =
  | { kind: 'text'; source: string }
  /** A whole element whose content is no text for people. */
  | { kind: 'script' | 'style'; source: string }
  /** A comment, a doctype, or a tag that never ends. */
  | { kind: 'note'; source: string }
  | { kind: 'open'; source: string; tag: string; attributes: ReadonlyMap<string, string> }
  | { kind: 'close'; source: string; tag: string };

const attribute = /[\s/]+|([^\s/>][^\s/>=]*)(?:\s*=\s*("[^"]*(?:"|$)|'[^']*(?:'|$)|[^\s>]*))?/y;

/** Reads as browsers do, in one pass: whatever is never closed goes on to the end, so nothing is read twice. */
export function* htmlTokens(html: string): Generator<HtmlToken> {
  let position = 0;
  while (position < html.length) {
    const start = find(html, /<[a-z/!?]/gi, position);
    if (start > position) yield { kind: 'text', source: html.slice(position, start) };
    if (start === html.length) return;
    const token = markup(html, start);
    yield token;
    position = start + token.source.length;
  }
}

function markup(html: string, start: number): HtmlToken {
  const name = /<(\/?)([a-z][^\s/>]*)/iy;
  name.lastIndex = start;
  const [opening, slash, written] = name.exec(html) ?? [];
  if (!opening || !written) return { kind: 'note', source: html.slice(start, endOfNote(html, start)) };
  const tag = written.toLowerCase();
  const attributes = new Map<string, string>();
  const last = readAttributes(html, start + opening.length, attributes);
  if (last === html.length) return { kind: 'note', source: html.slice(start) };
  const source = html.slice(start, last + 1);
  if (slash) return { kind: 'close', tag, source };
  if (tag !== 'script' && tag !== 'style') return { kind: 'open', tag, attributes, source };
  const closing = find(html, tag === 'script' ? /<\/script[\s/>]/gi : /<\/style[\s/>]/gi, last);
  return { kind: tag, source: html.slice(start, after(html, '>', closing)) };
}

/** Answers where the tag's ">" stands. */
function readAttributes(html: string, start: number, attributes: Map<string, string>): number {
  let position = start;
  while (position < html.length && html[position] !== '>') {
    attribute.lastIndex = position;
    const [, name, value = ''] = attribute.exec(html)!;
    position = attribute.lastIndex;
    const key = name?.toLowerCase();
    if (key && !attributes.has(key)) attributes.set(key, decodeReferences(unquoted(value)));
  }
  return position;
}

function unquoted(value: string): string {
  const quote = value[0];
  return quote === '"' || quote === "'" ? value.slice(1).replace(quote, '') : value;
}

function endOfNote(html: string, start: number): number {
  return html.startsWith('<!--', start) ? after(html, '-->', start + 2) : after(html, '>', start);
}

function after(html: string, ending: string, from: number): number {
  const at = html.indexOf(ending, from);
  return at < 0 ? html.length : at + ending.length;
}

/** Where the expression matches next, or the end of the text. */
function find(html: string, expression: RegExp, from: number): number {
  expression.lastIndex = from;
  return expression.exec(html)?.index ?? html.length;
}
