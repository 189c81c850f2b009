import type { TextStyle } from 'react-native';
import { type SafeElement, type SafeNode, safeHtml } from '../../../foundation/safeHtml';
import { alignmentOf, lineElements, lookOf, paragraphs, typedElements } from './htmlElements';
import { MOST_LETTERS, MOST_PARTS, splitText } from './textRuns';

export interface HtmlRun {
  text: string;
  look: TextStyle;
  isTyped: boolean;
  /** Where a link leads. */
  address: string | null;
}

/** HTML as a phone's views can draw it: blocks one below the other, and texts in them. */
export type HtmlBlock =
  | { kind: 'text'; runs: HtmlRun[]; align: TextStyle['textAlign']; isParagraph: boolean }
  | { kind: 'picture'; address: string; name: string }
  | { kind: 'line' }
  | { kind: 'quote' | 'code'; blocks: HtmlBlock[] }
  | { kind: 'item'; marker: string; blocks: HtmlBlock[] }
  | { kind: 'table'; rows: HtmlCell[][] };

export interface HtmlCell {
  columns: number;
  blocks: HtmlBlock[];
}

/** What the elements around a text make of it. */
interface Around extends Omit<HtmlRun, 'text'> {
  align: TextStyle['textAlign'];
  /** Blanks and line breaks count as they were written. */
  isAsWritten: boolean;
}

const unchanged: Around = { look: {}, isTyped: false, address: null, align: 'auto', isAsWritten: false };
const rowGroups = new Set(['thead', 'tbody', 'tfoot']);
const links = /https?:\/\/[^\s<]+/g;
/** An element without text takes as much room as so many letters. */
const ELEMENT = 10;
const MAX_COLUMNS = 20;

/** Markup can take far more room than what it marks. */
const MOST_SOURCE = 10 * MOST_LETTERS;

/** What is still to be drawn, in letters, and in links, items and cells. */
interface Room {
  left: number;
  parts: number;
}

/** What comes after so much text is left out. */
export function htmlLayout(html: string, room = MOST_LETTERS): HtmlBlock[] {
  const source = html.length > MOST_SOURCE ? html.slice(0, html.lastIndexOf('>', MOST_SOURCE) + 1) : html;
  return new Column({ left: room, parts: MOST_PARTS }).with(safeHtml(source), unchanged);
}

/** Blocks, and the text that is being written below them. */
class Column {
  private readonly blocks: HtmlBlock[] = [];
  private runs: HtmlRun[] = [];
  private align: TextStyle['textAlign'];

  constructor(private readonly room: Room) {}

  with(nodes: readonly SafeNode[], around: Around): HtmlBlock[] {
    this.write(nodes, around);
    this.endText();
    return this.blocks;
  }

  private write(nodes: readonly SafeNode[], around: Around): void {
    for (const node of nodes) {
      if (this.room.left <= 0) return;
      if (typeof node === 'string') this.writeText(node, around);
      else this.writeElement(node, inside(node, around));
    }
  }

  private writeElement(element: SafeElement, around: Around): void {
    const { attributes, children, tag } = element;
    this.room.left -= ELEMENT;
    if (tag === 'br') this.add('\n', around);
    else if (tag === 'hr') this.put({ kind: 'line' });
    else if (tag === 'img') this.writePicture(attributes, around);
    else if (tag === 'ul' || tag === 'ol') this.writeList(element, around);
    else if (tag === 'blockquote') this.put({ kind: 'quote', blocks: this.apart(children, around) });
    else if (tag === 'pre') this.put({ kind: 'code', blocks: this.apart(children, around) });
    else if (tag === 'table') this.put({ kind: 'table', rows: this.rowsOf(children, around) });
    else if (paragraphs.has(tag) || lineElements.has(tag)) this.writeLines(children, around, paragraphs.has(tag));
    else this.write(children, around);
  }

  private writeLines(children: readonly SafeNode[], around: Around, isParagraph: boolean): void {
    this.endText();
    const before = this.blocks.length;
    this.write(children, around);
    this.endText();
    const first = this.blocks[before];
    if (isParagraph && first?.kind === 'text') first.isParagraph = true;
  }

  private writePicture({ alt = '', src }: SafeElement['attributes'], around: Around): void {
    if (src) this.put({ kind: 'picture', address: src, name: alt });
    else this.writeText(alt, around);
  }

  private writeList({ attributes, children, tag }: SafeElement, around: Around): void {
    let number = Number.parseInt(attributes['start'] ?? '', 10) || 1;
    for (const child of children) {
      if (typeof child === 'string') continue;
      if (!this.hasRoomForPart()) return;
      const marker = tag === 'ol' ? `${number++}.` : '•';
      this.put({ kind: 'item', marker, blocks: this.apart(child.tag === 'li' ? child.children : [child], around) });
    }
  }

  private rowsOf(nodes: readonly SafeNode[], around: Around): HtmlCell[][] {
    return nodes.flatMap((node) => {
      if (typeof node === 'string' || this.room.left <= 0) return [];
      if (rowGroups.has(node.tag)) return this.rowsOf(node.children, around);
      const cells = node.tag === 'tr' ? node.children : [node];
      const row = cells.flatMap((cell) =>
        typeof cell === 'string' || !this.hasRoomForPart() ? [] : this.cellOf(cell, around),
      );
      return row.some(({ blocks }) => blocks.length > 0) ? [row] : [];
    });
  }

  private cellOf(cell: SafeElement, around: Around): HtmlCell {
    const columns = Math.max(1, Math.min(Number.parseInt(cell.attributes['colspan'] ?? '', 10) || 1, MAX_COLUMNS));
    return { columns, blocks: this.apart(cell.children, inside(cell, around)) };
  }

  private apart(nodes: readonly SafeNode[], around: Around): HtmlBlock[] {
    return new Column(this.room).with(nodes, around);
  }

  private hasRoomForPart(): boolean {
    this.room.left -= ELEMENT;
    this.room.parts -= 1;
    return this.room.left > 0 && this.room.parts >= 0;
  }

  private writeText(text: string, around: Around): void {
    const shown = around.isAsWritten ? text : text.replace(/[ \t\n\r\f]+/g, ' ');
    if (around.address) return this.add(shown, around);
    for (const run of splitText(shown, links, 'link'))
      this.add(run.text, run.kind === 'link' ? { ...around, address: run.text } : around);
  }

  private add(text: string, { address, align, isAsWritten, isTyped, look }: Around): void {
    const last = this.runs.at(-1)?.text ?? '\n';
    const whole = !isAsWritten && /[ \n]$/.test(last) ? text.replace(/^ /, '') : text;
    const shown = whole.slice(0, Math.max(0, this.room.left));
    if (shown === '') return;
    const isLink = address !== null && this.hasRoomForPart();
    this.runs.push({ text: shown, look, isTyped, address: isLink ? address : null });
    this.align = align;
    this.room.left -= shown.length;
  }

  private endText(): void {
    const { runs } = this;
    this.runs = [];
    if (runs.some(({ text }) => text !== ' ')) this.put({ kind: 'text', runs, align: this.align, isParagraph: false });
  }

  private put(block: HtmlBlock): void {
    if (this.runs.length > 0) this.endText();
    this.blocks.push(block);
  }
}

function inside(element: SafeElement, around: Around): Around {
  const { href } = element.attributes;
  return {
    look: { ...around.look, ...lookOf(element) },
    isTyped: around.isTyped || typedElements.has(element.tag),
    address: href ? webAddress(href) : around.address,
    align: alignmentOf(element) ?? around.align,
    isAsWritten: around.isAsWritten || element.tag === 'pre',
  };
}

/** "example.org" is meant as an address of the web. */
const webAddress = (href: string): string =>
  /^[a-z][a-z\d+.-]*:/i.test(href) ? href : `https://${href.replace(/^\/+/, '')}`;
