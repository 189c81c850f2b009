import { randomBytes } from 'node:crypto';
import type { RequestKind } from '../../src/nuvrartc/wire';
import { passwordHash } from '../../src/nuvrartc/wire';
import type { Account, Accounts } from '../accounts/Accounts';
import { md5 } from '../accounts/digest';
import type { Device, Switchboard } from '../connections/Switchboard';
import { type Endpoint, HttpError, json, readText } from '../http/visit';
import type { Timers } from '../Timers';
import { CallLinks } from './CallLinks';
import { isGuest, newGuest } from './guestAddress';

/** Whoever was let in and hasn't come by then is forgotten. */
const COMES_WITHIN_MS = 60_000;
const LONGEST_NAME = 50;

interface Guest extends Account {
  /** The one address that it may call, or the one room that it may sit in. */
  target: string;
}

const always: ReadonlySet<RequestKind> = new Set([
  'account-unregister',
  'call-answer-update',
  'call-candidates',
  'call-send-dtmf',
  'call-terminate',
  'call-update',
  'videoroom-feed-answer',
  'videoroom-feed-attach',
  'videoroom-feed-detach',
  'videoroom-leave',
  'videoroom-session-trickle',
  'videoroom-session-update',
]);

/** People who call from a browser, without an account. Each can do the one thing that it came for. */
export class Guests {
  private readonly present = new Map<string, Guest>();

  constructor(
    private readonly rooms: {
      accounts: Accounts;
      switchboard: Switchboard;
      timers: Timers;
    },
  ) {
    rooms.switchboard.whenGone(({ account }) => this.forget(account));
  }

  find(address: string): Guest | null {
    return this.present.get(address) ?? null;
  }

  /** `/guest`: lets somebody in, with a login that works for as long as the visit lasts. */
  readonly endpoint: Endpoint = async ({ request, method }) => {
    if (method !== 'POST') throw new HttpError(405, 'Only POST');
    const { target, name } = read(await readText(request));
    const address = target.toLowerCase();
    const host = this.hostOf(address);
    const uri = newGuest(host);
    const password = randomBytes(16).toString('hex');
    this.present.set(uri, {
      address: uri,
      target: address,
      display_name: name.trim().slice(0, LONGEST_NAME),
      password_hash: passwordHash(md5, uri, password),
      email: '',
      caller_id: '',
      public_key: null,
      delete_request: null,
    });
    this.rooms.timers.later(COMES_WITHIN_MS, () => this.forget(uri));
    return json({ account: uri, password });
  };

  /** Everything else is for people with an account. */
  mayAsk(device: Device, kind: RequestKind, given: object): boolean {
    if (!isGuest(device.account) || always.has(kind)) return true;
    const allowed = this.present.get(device.account)?.target;
    const { target = '', uri = '' } = given as { target?: string; uri?: string };
    if (kind === 'account-call') return target.toLowerCase() === allowed;
    return kind === 'videoroom-join' && uri.toLowerCase() === allowed;
  }

  private hostOf(target: string): string {
    if (CallLinks.isLink(target)) return `anybody@${this.rooms.accounts.domains[0]}`;
    const host = target.replace('@conference.', '@');
    if (!this.rooms.accounts.hasDomain(host)) throw new HttpError(404, 'Nobody is called so');
    return host;
  }

  private forget(account: string): void {
    if (!this.rooms.switchboard.knows(account)) this.present.delete(account);
  }
}

function read(body: string): { target: string; name: string } {
  try {
    const { target, name = '' } = JSON.parse(body) as Record<string, unknown>;
    if (typeof target === 'string' && target.includes('@') && typeof name === 'string') return { target, name };
  } catch {
    // Falls through to the refusal.
  }
  throw new HttpError(400, 'Whom do you want to reach?');
}
