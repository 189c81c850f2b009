import type { ConferenceCall } from './ConferenceCall';
import { NoAnswer, type Server } from './Link';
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
  readonly conferences = new Map<string, ConferenceCall>();
  readonly #server: Server;
  #open = false;
  #held: Held[] = [];
  /** Waits through lost connections too. */
  #patient: Held[] = [];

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

  /**
   * For what goes on while the connection is lost: it goes out with the next registration. So does what got no answer then,
   * unless it would do harm `twice`.
   */
  insist<Kind extends RequestKind>(
    kind: Kind,
    values: Arguments[Kind],
    answered: (results: Results[Kind]) => void,
    failed: (error: Error) => void,
    isHarmfulTwice = false,
  ): void {
    const ask = (): void =>
      this.#server._ask(kind, values, answered, (error) => {
        const isLost = error instanceof NoAnswer && this.#server.state !== 'ready';
        if (isLost && !isHarmfulTwice) this.#patient.push({ ask, failed });
        else failed(error);
      });
    if (this.#open) ask();
    else this.#patient.push({ ask, failed });
  }

  /** The address is registered. */
  open(): void {
    this.#open = true;
    for (const { ask } of [...this.#patient.splice(0), ...this.#held.splice(0)]) ask();
  }

  shut(): void {
    this.#open = false;
  }

  /** The user has signed out. */
  end(why: Error): void {
    this.drop(why);
    for (const { failed } of this.#patient.splice(0)) failed(why);
  }

  /** Nothing goes out that has not gone yet, but for what can wait. */
  drop(why: Error): void {
    this.shut();
    for (const { failed } of this.#held.splice(0)) failed(why);
  }
}
