import { phone } from '../platform/phone';
import { isFinal, NoAnswer, type Server } from './Link';
import type { Arguments, RequestKind, Results } from './wire';

/** A server that has just said "not now" says it again at once. */
const ASK_AGAIN_AFTER_MS = 5000;
const LONGEST_WAIT_MS = 60_000;

/** Questions that need an answer some day: asked each time the way to it opens, until there is one. */
export class Errands {
  readonly #server: Server;
  readonly #unanswered = new Set<() => void>();
  /** Another one each time it opens: what was asked on an earlier one asks no more. */
  #way: symbol | null = null;

  constructor(server: Server) {
    this.#server = server;
  }

  add<Kind extends RequestKind>(
    kind: Kind,
    values: Arguments[Kind],
    answered: (results: Results[Kind]) => void,
    /** For good: without this, it is asked all the same the next time. */
    refused?: () => void,
    /** Only a refusal with this code says so. */
    code = '',
  ): void {
    const ask = (waitMs = ASK_AGAIN_AFTER_MS): void => {
      const way = this.#way;
      const again = (): void => {
        if (this.#way === way && this.#unanswered.has(ask)) ask(Math.min(waitMs * 2, LONGEST_WAIT_MS));
      };
      this.#server._ask(
        kind,
        values,
        (results) => {
          if (this.#unanswered.delete(ask)) answered(results);
        },
        (error) => {
          // Silence has taken its time already, and without a connection there is nobody to ask.
          if (error instanceof NoAnswer) return this.#server.state === 'ready' ? again() : undefined;
          // Only who names a code can mean "not now".
          const isRefusal = isFinal(error) || !/^\d{3}/.test(error.message);
          if (!isRefusal) phone.timers.after(waitMs, again);
          else if (refused && error.message.startsWith(code) && this.#unanswered.delete(ask)) refused();
        },
      );
    };
    this.#unanswered.add(ask);
    if (this.#way) ask();
  }

  open(): void {
    this.#way = Symbol('way');
    for (const ask of this.#unanswered) ask();
  }

  shut(): void {
    this.#way = null;
  }
}
