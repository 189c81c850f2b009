import { constantTimeStringEqual, toHex } from '../foundation/hexadecimal';
import { phone } from '../platform/phone';
import { type ExportRequest, parseCookies } from './exportMessages';

/** Without letters that are taken for digits. */
const TOKEN_ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ';
const TOKEN_LENGTH = 8;
export const SESSION_TTL_MS = 30 * 60 * 1000;
const COOKIE = 'nuvra_export';

/** What a person reads off the phone and types. */
export const makeToken = (): string =>
  Array.from(phone.crypto.randomBytes(TOKEN_LENGTH), (byte) => TOKEN_ALPHABET[byte % TOKEN_ALPHABET.length]).join('');

const makeSessionId = (): string => toHex(phone.crypto.randomBytes(16));

/** As people type it: in lower case, with a hyphen or blanks. */
const normToken = (typed: unknown): string =>
  String((typed as string | null | undefined) ?? '')
    .toUpperCase()
    .replace(/[^0-9A-Z]/g, '');

/** Who may read the export: whoever has the key from the screen, or a session that was opened with it. */
export class ExportAccess {
  private readonly sessions = new Map<string, number>();

  constructor(private readonly token: string) {}

  isKey(typed: unknown): boolean {
    return constantTimeStringEqual(normToken(typed), normToken(this.token));
  }

  admits({ query, headers }: ExportRequest): boolean {
    if (query['token'] && this.isKey(query['token'])) return true;
    const bearer = /^bearer (.*)$/i.exec(headers['authorization'] ?? '');
    if (bearer) return this.isKey(bearer[1]);
    const id = parseCookies(headers)[COOKIE];
    if (!id) return false;
    if ((this.sessions.get(id) ?? 0) < Date.now()) {
      this.sessions.delete(id);
      return false;
    }
    this.sessions.set(id, Date.now() + SESSION_TTL_MS);
    return true;
  }

  /** Answers the cookie to set. */
  logIn(): string {
    const id = makeSessionId();
    this.sessions.set(id, Date.now() + SESSION_TTL_MS);
    return `${COOKIE}=${id}; HttpOnly; Path=/; SameSite=Strict; Max-Age=${SESSION_TTL_MS / 1000}`;
  }

  logOut({ headers }: ExportRequest): string {
    this.sessions.delete(parseCookies(headers)[COOKIE] ?? '');
    return `${COOKIE}=; HttpOnly; Path=/; Max-Age=0`;
  }

  reset(): void {
    this.sessions.clear();
  }
}
