import { decodeReferences, escapeHtml } from './htmlReferences';
import { htmlTokens } from './htmlTokens';

/** HTML from outside, reduced to what may be drawn: no scripts, no events, only addresses that are safe to open. */
export type SafeNode = string | SafeElement;

export interface SafeElement {
  tag: string;
  attributes: Record<string, string>;
  /** By CSS name, such as "font-weight". */
  style: Record<string, string>;
  children: SafeNode[];
}

const words = (text: string): ReadonlySet<string> => new Set(text.split(' '));

const allowed = words(
  'a abbr address article aside b bdi bdo big blockquote br caption center cite code col colgroup dd del dfn div dl dt ' +
    'em fieldset figcaption figure font footer h1 h2 h3 h4 h5 h6 header hr i img ins kbd label legend li main mark nav ' +
    'ol p pre q s samp section small span strike strong sub sup table tbody td tfoot th thead time tr tt u ul var wbr',
);
/** Only their content counts. */
const wrappers = words('html head body');
/** Neither they nor what is in them. */
const refused = words(
  'applet audio canvas frameset iframe math noembed noframes noscript object select svg template textarea title video',
);
const childless = words('area base br col embed frame hr img input link meta param source track wbr');

const anyAttribute = words('title dir lang align');
const ownAttributes: ReadonlyMap<string, ReadonlySet<string>> = new Map([
  ['a', words('href')],
  ['img', words('src alt width height')],
  ['ol', words('start type')],
  ['li', words('value')],
  ['td', words('colspan rowspan')],
  ['th', words('colspan rowspan')],
]);

const safeLink = /^(?:https?|mailto|tel|sips?|geo):/i;
const safePicture = /^(?:https?:|data:image\/(?:png|jpeg|gif|webp|bmp|avif)[;,])/i;
const safeStyle = words(
  'color background-color font font-family font-size font-style font-weight line-height text-align text-decoration ' +
    'text-indent text-transform vertical-align white-space display list-style-type width height max-width ' +
    'border border-top border-right border-bottom border-left border-collapse border-color border-style border-width ' +
    'margin margin-top margin-right margin-bottom margin-left ' +
    'padding padding-top padding-right padding-bottom padding-left',
);

/** Which open elements end where another begins, as far up as the element that holds them. */
const endings: readonly { start: ReadonlySet<string>; ends: ReadonlySet<string>; within: ReadonlySet<string> }[] = [
  { start: words('li'), ends: words('li'), within: words('ul ol td th') },
  { start: words('dt dd'), ends: words('dt dd'), within: words('dl td th') },
  { start: words('td th'), ends: words('td th'), within: words('table') },
  { start: words('tr'), ends: words('tr td th'), within: words('table') },
  { start: words('thead tbody tfoot'), ends: words('thead tbody tfoot tr td th'), within: words('table') },
  {
    start: words(
      'address article aside blockquote center div dl fieldset figure footer h1 h2 h3 h4 h5 h6 header hr main nav ol p ' +
        'pre section table ul',
    ),
    ends: words('p'),
    within: words('td th li table'),
  },
];
const cells = words('td th caption');
const tableParts = words('table thead tbody tfoot tr td th caption');

// Deeper content is kept, but on this level: a screen that draws the tree must not run out of stack.
const MAX_DEPTH = 100;
/** Far more than any screen draws. Of what comes after them only the words are kept: the app reads it all in one go. */
const MOST_ELEMENTS = 50_000;

interface OpenElement {
  tag: string;
  children: SafeNode[];
}

export function safeHtml(html: string): SafeNode[] {
  const tree: OpenElement = { tag: '', children: [] };
  const open = [tree];
  let elements = 0;
  for (const token of htmlTokens(html)) {
    if (token.kind === 'text') open.at(-1)!.children.push(decodeReferences(token.source));
    else if (token.kind === 'close') closeElement(open, token.tag);
    else if (token.kind === 'open' && !wrappers.has(token.tag) && elements++ < MOST_ELEMENTS)
      openElement(open, token.tag, token.attributes);
  }
  return tree.children;
}

/** The same as text, for a page of its own. */
export function sanitizeHtml(html: string): string {
  return safeHtml(html).map(htmlOf).join('');
}

function openElement(open: OpenElement[], tag: string, attributes: ReadonlyMap<string, string>): void {
  const isChildless = childless.has(tag);
  if (isChildless && !allowed.has(tag)) return;
  const element: SafeElement = {
    tag: allowed.has(tag) ? tag : 'div',
    attributes: safeAttributes(tag, attributes),
    style: safeStyles(attributes.get('style') ?? ''),
    children: [],
  };
  if (!refused.has(tag)) {
    endPrevious(open, element.tag);
    open.at(-1)!.children.push(element);
  }
  if (!isChildless && open.length < MAX_DEPTH) open.push({ tag, children: element.children });
}

function endPrevious(open: OpenElement[], tag: string): void {
  for (const { start, ends, within } of endings) {
    if (!start.has(tag)) continue;
    for (let place = open.length - 1; place > 0 && !within.has(open[place]!.tag); place--) {
      if (ends.has(open[place]!.tag)) open.length = place;
    }
  }
}

/** A closing tag in a table's cell never ends what stands around the table. */
function closeElement(open: OpenElement[], tag: string): void {
  for (let place = open.length - 1; place > 0; place--) {
    if (open[place]!.tag === tag) {
      open.length = place;
      return;
    }
    if (cells.has(open[place]!.tag) && !tableParts.has(tag)) return;
  }
}

function safeAttributes(tag: string, attributes: ReadonlyMap<string, string>): Record<string, string> {
  const own = ownAttributes.get(tag);
  const safe: Record<string, string> = {};
  for (const [name, written] of attributes) {
    if (!anyAttribute.has(name) && !own?.has(name)) continue;
    const value = name === 'href' || name === 'src' ? safeAddress(name, written) : written;
    if (value !== null) safe[name] = value;
  }
  return safe;
}

function safeAddress(name: 'href' | 'src', written: string): string | null {
  const address = written.replace(/^[\0-\x20]+|[\t\n\r]/g, ''); // as browsers do before they look for the scheme
  if (name === 'src') return safePicture.test(address) ? address : null;
  const hasScheme = /^[^/?#]*:/.test(address);
  return !hasScheme || safeLink.test(address) ? address : null;
}

function safeStyles(css: string): Record<string, string> {
  const safe: Record<string, string> = {};
  for (const declaration of css.split(';')) {
    const colon = declaration.indexOf(':');
    const name = declaration.slice(0, Math.max(colon, 0)).trim().toLowerCase();
    const value = declaration.slice(colon + 1).trim();
    if (safeStyle.has(name) && isSafeStyleValue(value)) safe[name] = value;
  }
  return safe;
}

/** Nothing that loads or computes, and no escapes to write it with. */
function isSafeStyleValue(value: string): boolean {
  return /^[\w\s#%.,()'"!+-]+$/.test(value) && !/url|image|expression|var/i.test(value);
}

function htmlOf(node: SafeNode): string {
  if (typeof node === 'string') return escapeHtml(node);
  const css = Object.entries(node.style).map(([name, value]) => `${name}: ${value}`);
  const attributes = Object.entries({ ...node.attributes, ...(css.length > 0 && { style: css.join('; ') }) });
  const written = attributes.map(([name, value]) => ` ${name}="${escapeHtml(value)}"`).join('');
  const start = `<${node.tag}${written}>`;
  return childless.has(node.tag) ? start : `${start}${node.children.map(htmlOf).join('')}</${node.tag}>`;
}
