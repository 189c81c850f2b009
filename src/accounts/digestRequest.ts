import type { HttpResponse } from '../platform/http';
import { isFinal } from '../nuvrartc';
import { phone } from '../platform/phone';
import { buildDigestAuthHeader, parseDigestChallenge } from './digest';
import { withinTime } from './fetchWithTimeout';
import { type Given, isRecord } from '../foundation/outsideInput';

/** Who asks, and the address of the account settings on the server. */
export interface ServerLogin {
  account: string;
  password: string;
  url: string;
}

/** The server answered, and did not do it. */
export class AccountApiError extends Error {
  constructor(
    message: string,
    readonly status: number,
    /** Asked again, it would say the same. */
    readonly isRefusal = isFinal(status),
  ) {
    super(message);
  }
}

const ANSWER_TIMEOUT_MS = 30_000;

/** Posts the form, or gets the address without one. The first request only fetches the challenge for the second. */
export async function digestRequest(
  { account, password, url }: ServerLogin,
  form?: Record<string, string>,
): Promise<Given> {
  if (!account || !password) throw new Error('digestRequest: missing credentials');
  const [username = '', realm] = account.split('@');
  if (realm === undefined) throw new Error(`digestRequest: invalid SIP account "${account}"`);
  const target = `${url}${url.includes('?') ? '&' : '?'}realm=${encodeURIComponent(realm)}`;
  const method = form ? 'POST' : 'GET';
  // Never the form: it may hold a password.
  console.log('[account] [server] digestRequest', method, target);

  const send = (login: Record<string, string> = {}): Promise<HttpResponse> =>
    withinTime(ANSWER_TIMEOUT_MS, (signal) =>
      phone.http.request(target, {
        method,
        signal,
        headers: { ...login, ...(form && formType) },
        body: formText(form),
      }),
    );
  const first = await send();
  const unexpected = `Unexpected non-401 / non-JSON response: ${first.status} `;
  if (first.status !== 401) return readAnswer(first, unexpected, unexpected);

  const header = first.headers['www-authenticate'] ?? '';
  const challenge = parseDigestChallenge(header);
  if (!challenge) throw new Error(`Missing or unparseable WWW-Authenticate header: ${header}`);
  const { pathname, search } = new URL(target);
  const Authorization = buildDigestAuthHeader({ username, password, method, uri: pathname + search, challenge });
  const answer = await send({ Authorization });
  if (answer.status === 401) throw new AccountApiError('Digest authentication rejected — bad SIP password?', 401);
  return readAnswer(answer, `account_info ${method} failed: ${answer.status} `, 'account_info returned non-JSON: ');
}

const formType = { 'Content-Type': 'application/x-www-form-urlencoded' };

const formText = (form?: Record<string, string>): string | undefined =>
  form &&
  Object.entries(form)
    .map((field) => field.map(encodeURIComponent).join('='))
    .join('&');

function readAnswer(answer: HttpResponse, failed: string, unreadable: string): Given {
  const { status } = answer;
  const text = answer.text();
  const beginning = text.slice(0, 200);
  if (status >= 400) throw new AccountApiError(failed + beginning, status);
  const read = parse(text);
  if (!isRecord(read)) throw new AccountApiError(unreadable + beginning, status);
  if (read['ok'] === false) throw new AccountApiError(failed + beginning, status, true);
  return read;
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
}
