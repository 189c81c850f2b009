import { phone } from '../platform/phone';
import { NoAnswer, type Server } from './Link';
import type { RegistrationState } from './types';
import { type Arguments, loginResponse, passwordHash, type Results } from './wire';

/** A first sign-in has nobody else who would give up on a silent server. */
const REGISTER_WITHIN_MS = 15_000;

export interface Credentials {
  account: string;
  password: string;
  /** What others see by now. */
  displayName(): string;
  deviceId: string;
  deviceName: string;
  userAgent: string | undefined;
  /** Those that the phone holds, by id. */
  calls(): string[];
}

interface Attempt {
  limit: number;
  /** On the present socket. */
  begun: boolean;
}

type Changed = (old: RegistrationState | null, state: RegistrationState, reason?: string) => void;

/** Registers one account, as often as it is asked to. */
export class Registration {
  state: RegistrationState | null = null;
  transferToken: string | null = null;
  /** Those of the phone's calls that the server still knows. */
  knownCalls: string[] = [];
  readonly #server: Server;
  readonly #credentials: Credentials;
  readonly #changed: Changed;
  #attempt: Attempt | null = null;
  /** The name that the server was told last. */
  #toldName = '';

  constructor(server: Server, credentials: Credentials, changed: Changed) {
    this.#server = server;
    this.#credentials = credentials;
    this.#changed = changed;
  }

  /** Waits for the connection when that is not ready yet. */
  begin(): void {
    if (this.#attempt || this.state === 'registered') return;
    this.#attempt = {
      limit: phone.timers.after(REGISTER_WITHIN_MS, () => this.#finish('failed', '408 Request Timeout')),
      begun: false,
    };
    this.connected();
  }

  /** Others see the account's new name. It stays registered meanwhile, and its calls go on. */
  renew(): void {
    if (this.state !== 'registered' || this.#toldName === this.#credentials.displayName()) return;
    const ignore = (): void => undefined; // the next registration tells it
    this.#server._ask(
      'account-register',
      this.#given(),
      ({ nonce = '' }) => {
        if (this.state === 'registered')
          this.#server._ask('account-register', this.#given(this.#prove(nonce)), ignore, ignore);
      },
      ignore,
    );
  }

  connected(): void {
    const attempt = this.#attempt;
    if (!attempt || attempt.begun || this.#server.state !== 'ready') return;
    attempt.begun = true;
    this.#ask(attempt, undefined, ({ nonce = '' }) => {
      this.#become('registering');
      this.#ask(attempt, this.#prove(nonce), ({ transfer_token = null, calls = [] }) => {
        this.transferToken = transfer_token;
        this.knownCalls = calls;
        this.#finish('registered');
      });
    });
  }

  /** Without a word: whoever uses the connection knows that it is lost, and registers anew. */
  disconnected(): void {
    if (this.#attempt) this.#attempt.begun = false;
    this.state = null;
  }

  end(): void {
    if (this.#attempt) phone.timers.cancel(this.#attempt.limit);
    this.#attempt = null;
    this.state = null;
  }

  #ask(
    attempt: Attempt,
    login: Arguments['account-register']['login'],
    answered: (results: Results['account-register']) => void,
  ): void {
    this.#server._ask(
      'account-register',
      this.#given(login),
      (results) => {
        if (this.#attempt === attempt) answered(results);
      },
      (error) => {
        // Without an answer the attempt goes on, on the next socket or until its time is up.
        if (this.#attempt === attempt && !(error instanceof NoAnswer)) this.#finish('failed', error.message);
      },
    );
  }

  #given(login?: Arguments['account-register']['login']): Arguments['account-register'] {
    const { account, deviceId, deviceName, userAgent, calls } = this.#credentials;
    const displayName = this.#credentials.displayName();
    if (login) this.#toldName = displayName;
    return {
      account,
      display_name: displayName,
      device_id: deviceId,
      device_name: deviceName,
      user_agent: userAgent,
      calls: login && calls(),
      login,
    };
  }

  #prove(nonce: string): Arguments['account-register']['login'] {
    const { account, password } = this.#credentials;
    const md5 = (text: string): string => phone.crypto.md5(text);
    const clientNonce = phone.crypto.uuid();
    const hash = passwordHash(md5, account, password);
    const response = loginResponse(md5, { account, passwordHash: hash, nonce, clientNonce });
    return { nonce, client_nonce: clientNonce, response };
  }

  #finish(state: 'registered' | 'failed', reason?: string): void {
    if (this.#attempt) phone.timers.cancel(this.#attempt.limit);
    this.#attempt = null;
    this.#become(state, reason);
    this.renew(); // it may have changed meanwhile
  }

  #become(state: RegistrationState, reason?: string): void {
    const old = this.state;
    this.state = state;
    this.#changed(old, state, reason);
  }
}
