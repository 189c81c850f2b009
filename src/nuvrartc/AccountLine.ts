import type { Server } from './Link';
import type { Call } from './types';
import type { Arguments, RequestKind, Results } from './wire';

interface Held {
  ask(): void;
  failed(error: Error): void;
}

/**
 * What the successive account objects of one address share: its conferences and its way to the server. The app may use
 * an account as soon as the connection is ready, so whatever comes before the address is registered waits for that.
 */
export class AccountLine {
  readonly conferences = new Map<string, Call>();
  readonly #server: Server;
  #open = false;
  #held: Held[] = [];

  constructor(server: Server) {
    this.#server = server;
  }

  ask<Kind extends RequestKind>(
    kind: Kind,
    values: Arguments[Kind],
    answered: (results: Results[Kind]) => void,
    failed: (error: Error) => void,
  ): void {
    const ask = (): void => this.#server._ask(kind, values, answered, failed);
    if (this.#server.state === 'ready' && !this.#open) this.#held.push({ ask, failed });
    else ask();
  }

  /** The address is registered. */
  open(): void {
    this.#open = true;
    for (const { ask } of this.#held.splice(0)) ask();
  }

  shut(): void {
    this.#open = false;
  }

  /** Nothing goes out that has not gone yet. */
  drop(why: Error): void {
    this.shut();
    for (const { failed } of this.#held.splice(0)) failed(why);
  }
}
