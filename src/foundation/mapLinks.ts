import { decoded } from './links';
import { mapServices } from './mapServices';

export interface Coordinates {
  latitude: number;
  longitude: number;
}

/** A link that holds its place, or a short one that must be followed to know it. */
export type LocationLink = { type: 'direct'; coords: Coordinates } | { type: 'short'; url: string };

const degrees = String.raw`(-?\d{1,3}(?:\.\d{1,7})?)(?!\.?\d)`;
const pair = `${degrees},${degrees}`;
const queryPair = new RegExp(`[?&]query=${pair}`, 'i');

type Search = (text: string) => RegExpExecArray | null;
const anywhere = (pattern: string): Search => {
  const expression = new RegExp(pattern, 'i');
  return (text) => expression.exec(text);
};

/** Where map links carry coordinates, the surest place first. */
const searches: readonly Search[] = [
  anywhere(`/maps/place/${pair}`),
  findSearchLink,
  anywhere(`[?&]q=loc:${pair}`),
  anywhere(`[?&]q(?:uery)?=${pair}`),
  anywhere(String.raw`\bgeo:${pair}`),
  anywhere(`/@${pair}`),
  anywhere(`!3d${degrees}!4d${degrees}`),
  anywhere(`[?&]center=${pair}`),
  anywhere(`[?&]ll=${pair}`),
];

/** Works on a link, on any text that holds one, and on the source of a map page. */
export function parseSharedLocationUrl(text: unknown): Coordinates | null {
  if (typeof text !== 'string') return null;
  for (const search of searches) {
    const found = search(text);
    const coordinates = found && validCoordinates(Number(found[1]), Number(found[2]));
    if (coordinates) return coordinates;
  }
  return null;
}

export function validCoordinates(latitude: number, longitude: number): Coordinates | null {
  return Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180 ? { latitude, longitude } : null;
}

/** Word by word: one expression for the whole text would read a long page once for each link in it. */
function findSearchLink(text: string): RegExpExecArray | null {
  for (const word of text.split(/\s+/)) {
    const start = word.search(/\/maps\/search\//i);
    const found = start < 0 ? null : queryPair.exec(word.slice(start));
    if (found) return found;
  }
  return null;
}

export function extractLocationLink(text: unknown): LocationLink | null {
  if (typeof text !== 'string') return null;
  const coords = parseSharedLocationUrl(text);
  if (coords) return { type: 'direct', coords };
  const { shortLinkHost, olderShortLinkHost } = mapServices;
  const url =
    findLink(text, /https?:\/\/([^/\s]+)\/[\w-]+/gi, shortLinkHost) ??
    findLink(text, /https?:\/\/([^/\s]+)\/maps\/[\w-]+/gi, olderShortLinkHost);
  return url ? { type: 'short', url } : null;
}

function findLink(text: string, links: RegExp, host: string): string | null {
  for (const [link, linkHost] of text.matchAll(links)) {
    if (linkHost?.toLowerCase() === host) return link;
  }
  return null;
}

/** The words that a map link searches for. */
export function extractQueryAddress(url: unknown): string | null {
  const value = typeof url === 'string' ? /[?&]q(?:uery)?=([^&]*)/i.exec(url)?.[1] : null;
  return value ? decoded(value).replaceAll('+', ' ').trim() || null : null;
}

/** Spells out the escapes under which map pages hide links in their scripts. */
export function decodeEmbeddedLocationUrls(text: unknown): string {
  if (typeof text !== 'string') return '';
  return text
    .replace(/\\(?:u00(2[fF61]|3[dD]|40)|x(2[fF]|40)|\/)/g, (_, long?: string, short?: string) =>
      character(long ?? short ?? '2f'),
    )
    .replace(/%(2[fFcC61]|3[aAfFdD]|40)/g, (_, code: string) => character(code));
}

function character(hexadecimal: string): string {
  return String.fromCharCode(Number.parseInt(hexadecimal, 16));
}
