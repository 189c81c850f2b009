import { isText } from '../foundation/contentTypes';

/**
 * Long texts travel in pieces. Invisible characters in front of each say which text it belongs to, its place and how many
 * there are.
 */
export interface ChunkMarker {
  gid: number;
  /** From 0. */
  idx: number;
  total: number;
  /** The piece itself. */
  body: string;
}

/** Longer texts are cut, and HTML is cut at the first good place after as much. */
export const CHUNK_THRESHOLD_BYTES = 4096;
const TEXT_PIECE_BYTES = 3936;
/** HTML without any good place is cut here all the same. */
const CEILING_BYTES = 35_108;
export const GROUP_IDS = 0x1000000;

const OPENER = '\u2060\u2061';
const CLOSER = '\u2061\u2060';
const SEPARATOR = '\u200d';
const ZERO = '\u200b';
const ONE = '\u200c';

export function utf8ByteLength(text: string): number {
  let bytes = 0;
  for (const character of text) bytes += bytesOf(character);
  return bytes;
}

function bytesOf(character: string): number {
  const code = character.codePointAt(0)!;
  if (code < 0x80) return 1;
  if (code < 0x800) return 2;
  return code < 0x10000 ? 3 : 4;
}

export function encodeChunkMarker(gid: number, idx: number, total: number): string {
  const digits = (value: number): string => value.toString(2).replaceAll('0', ZERO).replaceAll('1', ONE);
  return OPENER + [gid, idx, total].map(digits).join(SEPARATOR) + CLOSER;
}

export function parseChunkMarker(text: unknown): ChunkMarker | null {
  if (typeof text !== 'string' || !text.startsWith(OPENER)) return null;
  const end = text.indexOf(CLOSER, OPENER.length);
  if (end < 0) return null;
  const numbers = text.slice(OPENER.length, end).split(SEPARATOR).map(readDigits);
  const [gid = Number.NaN, idx = Number.NaN, total = Number.NaN] = numbers;
  if (numbers.length !== 3 || Number.isNaN(gid) || !(idx < total)) return null;
  return { gid, idx, total, body: text.slice(end + CLOSER.length) };
}

function readDigits(field: string): number {
  const isNumber = /^[\u200b\u200c]+$/.test(field);
  return isNumber ? Number.parseInt(field.replaceAll(ZERO, '0').replaceAll(ONE, '1'), 2) : Number.NaN;
}

/** The marked pieces, or null for a body that goes whole. The same text in the same group always gives the same pieces. */
export function chunkTextForSend(body: unknown, contentType: string, gid: number): string[] | null {
  const text = typeof body === 'string' ? textToCut(body) : null;
  if (text === null || !isText(contentType)) return null;
  const pieces = contentType === 'text/html' ? splitHtmlByBytes(text) : splitTextByBytes(text);
  if (pieces.length < 2) return null;
  return pieces.map((piece, idx) => encodeChunkMarker(gid, idx, pieces.length) + piece);
}

/** Null for what is short enough. A piece of an earlier split that somebody passes on is cut again only when it is huge. */
function textToCut(body: string): string | null {
  const bytes = utf8ByteLength(body);
  if (bytes <= CHUNK_THRESHOLD_BYTES) return null;
  let marker = parseChunkMarker(body);
  if (!marker) return body;
  if (bytes <= CEILING_BYTES) return null;
  let rest = body;
  for (; marker; marker = parseChunkMarker(rest)) rest = marker.body;
  return utf8ByteLength(rest) <= CHUNK_THRESHOLD_BYTES ? null : rest;
}

/** Cuts after the last white space that fits, and inside a word only when the piece has none. */
export function splitTextByBytes(text: string): string[] {
  const pieces: string[] = [];
  let piece = '';
  let bytes = 0;
  for (const character of text) {
    if (piece && bytes + bytesOf(character) > TEXT_PIECE_BYTES) {
      const rest = /[ \n\t\r]([^ \n\t\r]+)$/.exec(piece)?.[1] ?? '';
      pieces.push(piece.slice(0, piece.length - rest.length));
      piece = rest;
      bytes = utf8ByteLength(rest);
    }
    piece += character;
    bytes += bytesOf(character);
  }
  if (piece) pieces.push(piece);
  return pieces;
}

const VOID_ELEMENT = /^<\s*(?:br|hr|img|input|meta|link|source|area|base|col|embed|param|track|wbr)\b/i;

function depthChange(tag: string): -1 | 0 | 1 {
  if (tag.startsWith('<!--') || /\/\s*>$/.test(tag) || VOID_ELEMENT.test(tag)) return 0;
  return /^<\s*\//.test(tag) ? -1 : 1;
}

/** One piece of HTML while it grows, with the places behind which it could end. */
class HtmlPiece {
  bytes = 0;
  private depth = 0;
  private tagStart: number | null = null;
  private outsideElements: number;
  private afterTag: number;
  private afterSpace: number;

  constructor(
    private readonly html: string,
    readonly start: number,
  ) {
    this.outsideElements = this.afterTag = this.afterSpace = start;
  }

  /** Takes one more character, and answers where the piece ends, if it does. */
  add(character: string, next: number): number | null {
    this.bytes += bytesOf(character);
    if (character === '<') this.tagStart = next - 1;
    else if (character === '>' && this.tagStart !== null) {
      if (this.endTag(this.html.slice(this.tagStart, next), next)) return next;
    } else if (this.tagStart === null && /\s/.test(character)) {
      this.afterSpace = next;
      if (this.depth === 0) this.outsideElements = next;
    }
    if (this.bytes < CEILING_BYTES) return null;
    return [this.outsideElements, this.afterTag, this.afterSpace].find((place) => place > this.start) ?? null;
  }

  /** True when the piece is long enough and no element is open. */
  private endTag(tag: string, next: number): boolean {
    this.tagStart = null;
    this.afterTag = next;
    this.depth = Math.max(0, this.depth + depthChange(tag));
    if (this.depth > 0) return false;
    this.outsideElements = next;
    return this.bytes >= CHUNK_THRESHOLD_BYTES;
  }
}

/** Cuts where no element is open, so that each piece can be drawn; such a piece may be longer than the threshold. */
export function splitHtmlByBytes(html: string): string[] {
  const pieces: string[] = [];
  let piece = new HtmlPiece(html, 0);
  for (let at = 0; at < html.length; ) {
    const character = String.fromCodePoint(html.codePointAt(at)!);
    at += character.length;
    const end = piece.add(character, at);
    if (end === null) continue;
    pieces.push(html.slice(piece.start, end));
    piece = new HtmlPiece(html, end);
    at = end;
  }
  if (piece.start < html.length) pieces.push(html.slice(piece.start));
  return pieces;
}
