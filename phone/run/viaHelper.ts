import { fromBase64 } from '../storage/encoding';

/** Where the page finds the process that helps it. */
export const HELPER = '/helper/request';

/** In these words a browser always speaks for itself. */
export const needsHelper = (headers: Record<string, string>): boolean =>
  Object.keys(headers).some((name) => /^(cookie|user-agent)$/i.test(name));

export const NEARBY = '/helper/nearby';
/** Set by the helper when it had no answer to pass on. */
export const NO_ANSWER = 'x-no-answer';

interface Answer {
  status: number;
  headers: Record<string, string>;
  url: string;
  body: string;
}

export async function viaHelper(
  url: string,
  headers: Record<string, string>,
  signal: AbortSignal,
): Promise<Omit<Answer, 'body'> & { body: Uint8Array }> {
  const response = await fetch(HELPER, { method: 'POST', body: JSON.stringify({ url, headers }), signal });
  if (!response.ok) throw new Error((await response.text()) || 'No helper');
  const { body, ...answer } = (await response.json()) as Answer;
  return { ...answer, body: fromBase64(body) };
}

/** For files of any size: the bytes come as the other phone sends them. */
export async function nearbyViaHelper(
  url: string,
  headers: Record<string, string>,
  signal: AbortSignal,
): Promise<Omit<Answer, 'body'> & { body: Uint8Array }> {
  const response = await fetch(NEARBY, { method: 'POST', body: JSON.stringify({ url, headers }), signal });
  if (response.headers.has(NO_ANSWER)) throw new Error(await response.text());
  const { status } = response;
  return {
    status,
    headers: Object.fromEntries(response.headers),
    url,
    body: new Uint8Array(await response.arrayBuffer()),
  };
}
