import type { Message } from './Message';
import { dispositions } from './wire';
import type { MessageState } from './types';

/** The app keeps its own record; only the newest message objects follow their state. */
const FOLLOWED = 200;

export class SentMessages {
  readonly #messages = new Map<string, Message>();

  add(message: Message): void {
    this.#messages.delete(message.id); // sent again, it is the newest
    this.#messages.set(message.id, message);
    for (const id of this.#messages.keys()) {
      if (this.#messages.size <= FOLLOWED) break;
      this.#messages.delete(id);
    }
  }

  report(id: string, state: MessageState): void {
    const message = this.#messages.get(id);
    if (!message) return;
    message._setState(state);
    const disposition = dispositions.find((one) => one === state);
    if (disposition) message._setDispositionState(disposition);
  }
}
