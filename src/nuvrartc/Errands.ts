import { NoAnswer, type Server } from './Link';
import type { Arguments, RequestKind, Results } from './wire';

/** Questions that need an answer some day: asked each time the way to it opens, until there is one. */
export class Errands {
  readonly #server: Server;
  readonly #unanswered = new Set<() => void>();
  #open = false;

  constructor(server: Server) {
    this.#server = server;
  }

  add<Kind extends RequestKind>(
    kind: Kind,
    values: Arguments[Kind],
    answered: (results: Results[Kind]) => void,
    refused: () => void = () => undefined,
  ): void {
    const ask = (): void =>
      this.#server._ask(
        kind,
        values,
        (results) => {
          if (this.#unanswered.delete(ask)) answered(results);
        },
        (error) => {
          // A refusal would only come again, and without a connection there is nobody to ask.
          const isWorthwhile = error instanceof NoAnswer && this.#server.state === 'ready';
          if (isWorthwhile && this.#open && this.#unanswered.has(ask)) ask();
          if (!(error instanceof NoAnswer)) refused();
        },
      );
    this.#unanswered.add(ask);
    if (this.#open) ask();
  }

  open(): void {
    this.#open = true;
    for (const ask of this.#unanswered) ask();
  }

  shut(): void {
    this.#open = false;
  }
}
