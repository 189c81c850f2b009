import { phone } from '../platform/phone';
import { isFinal, NoAnswer, type Server } from './Link';
import type { Arguments, RequestKind, Results } from './wire';

const AGAIN_AFTER_MS = 5000;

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
    const again = (): void => {
      if (this.#server.state === 'ready' && this.#open && this.#unanswered.has(ask)) ask();
    };
    const ask = (): void =>
      this.#server._ask(
        kind,
        values,
        (results) => {
          if (this.#unanswered.delete(ask)) answered(results);
        },
        (error) => {
          // Silence has taken its time already.
          if (error instanceof NoAnswer) return again();
          // Only who names a code can mean "not now".
          if (isFinal(error) || !/^\d{3}/.test(error.message)) return refused();
          phone.timers.after(AGAIN_AFTER_MS, again);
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
