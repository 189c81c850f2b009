import { decoded } from '../foundation/links';
import { timestampedLog } from '../foundation/log';
import { type Coordinates, decodeEmbeddedLocationUrls, parseSharedLocationUrl } from '../foundation/mapLinks';
import { mapServices } from '../foundation/mapServices';
import type { HttpResponse } from '../platform/http';
import { phone } from '../platform/phone';

const TAG = '[location] resolveShort:';
const MAX_BODY_CHARS = 204_800;
const MAX_DEPTH = 2;

interface RequestProfile {
  label: string;
  headers: Record<string, string>;
}

/** The map service asks some visitors for consent first, and answers others with a bare redirect. */
function requestProfiles(): RequestProfile[] {
  return [
    {
      label: 'browser+consent',
      headers: {
        'User-Agent':
          'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/120.0.0.0 Safari/537.36',
        Accept: 'text/html,application/xhtml+xml,application/xml;q=0.9,image/webp,*/*;q=0.8',
        'Accept-Language': 'en-US,en;q=0.9',
        Cookie: `SOCS=${mapServices.consentToken}; CONSENT=YES+`,
      },
    },
    { label: 'plain', headers: { 'User-Agent': 'curl/8.4.0' } },
  ];
}

/** Follows a map's short link to the place it means, or answers null. */
export async function resolveShortLocationUrl(url: unknown, depth = 0): Promise<Coordinates | null> {
  if (typeof url !== 'string' || !url) return null;
  if (depth === 0) timestampedLog(`${TAG} following a link`);
  for (const profile of requestProfiles()) {
    const coordinates = await resolveAs(profile, url, depth);
    if (coordinates) return coordinates;
  }
  return null;
}

async function resolveAs({ label, headers }: RequestProfile, url: string, depth: number): Promise<Coordinates | null> {
  const response = await request(url, label, headers);
  if (!response) return null;
  const finalUrl = response.url;
  timestampedLog(`${TAG} HTTP`, response.status, `(${label})`);
  const inUrl = finalUrl === url ? null : parseSharedLocationUrl(finalUrl);
  if (inUrl) return matched(`final URL (${label})`, inUrl);

  const body = readBody(response, label);
  if (!body) return null;
  const inBody = parseSharedLocationUrl(body);
  if (inBody) return matched(`body (${label})`, inBody);
  const spelledOut = decodeEmbeddedLocationUrls(body);
  const inSpelledOut = spelledOut === body ? null : parseSharedLocationUrl(spelledOut);
  if (inSpelledOut) return matched(`body decoded (${label})`, inSpelledOut);

  const next = depth < MAX_DEPTH ? extractContinueUrl(finalUrl, spelledOut) : null;
  const further = next && next !== url ? await followContinueUrl(next, label, depth) : null;
  if (!further) logResolveDiagnostics(label, body);
  return further;
}

async function request(url: string, label: string, headers: Record<string, string>): Promise<HttpResponse | null> {
  try {
    return await phone.http.request(url, { headers });
  } catch (error) {
    timestampedLog(`${TAG} fetch failed (${label})`, messageOf(error));
    return null;
  }
}

function readBody(response: HttpResponse, label: string): string {
  try {
    return response.text().slice(0, MAX_BODY_CHARS);
  } catch (error) {
    timestampedLog(`${TAG} body read failed (${label})`, messageOf(error));
    return '';
  }
}

async function followContinueUrl(url: string, label: string, depth: number): Promise<Coordinates | null> {
  const coordinates = parseSharedLocationUrl(url);
  if (coordinates) return matched('continue= url', coordinates);
  timestampedLog(`${TAG} following continue= (${label})`);
  return resolveShortLocationUrl(url, depth + 1);
}

function matched(where: string, coordinates: Coordinates): Coordinates {
  timestampedLog(`${TAG} matched ${where}`);
  return coordinates;
}

/** Where a consent page goes on to once the visitor has agreed. */
export function extractContinueUrl(finalUrl: string, body: string): string | null {
  const parameter = /[?&]continue=([^&"'\\\s]+)/i;
  const field = /name=["']continue["'][^>]{0,500}?value=["']([^"']+)/i;
  const value = (parameter.exec(finalUrl) ?? parameter.exec(body) ?? field.exec(body))?.[1];
  const url = value && decoded(decoded(value));
  return url && /^https?:\/\//i.test(url) ? url : null;
}

const hints: readonly [name: string, hint: RegExp][] = [
  ['continue', /continue=/i],
  ['maps', /\/maps\//i],
  ['form', /<form[^>]{0,500}action=/i],
  ['geo', /(?:!3d|center=)-?\d|@-?\d{1,3}\.\d/],
];

/** Leaves in the log what kind of page it was, so that its next form can be learnt, but not where it leads. */
function logResolveDiagnostics(label: string, body: string): void {
  const consentMarks = [...mapServices.consentHosts, 'before you continue'];
  const lower = body.toLowerCase();
  const isConsentPage = consentMarks.some((mark) => lower.includes(mark));
  const found = hints.filter(([, hint]) => hint.test(body)).map(([name]) => name);
  const facts = { label, bodyLen: body.length, isConsentPage, found };
  timestampedLog(`${TAG} NO MATCH`, facts);
}

function messageOf(error: unknown): unknown {
  return error instanceof Error ? error.message : error;
}
