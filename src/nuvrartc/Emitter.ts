import type { Emitter as EmitterType } from './types';

interface Listening<Values extends unknown[]> {
  listener: (...values: Values) => void;
  once: boolean;
}

export class Emitter<Events extends Record<string, unknown[]>> implements EmitterType<Events> {
  /** The lists are replaced, never changed: who comes or goes during an event does not disturb it. */
  #listening: { [Name in keyof Events]?: readonly Listening<Events[Name]>[] } = Object.create(null);

  on<Name extends keyof Events>(event: Name, listener: (...values: Events[Name]) => void): this {
    return this.#add(event, { listener, once: false });
  }

  once<Name extends keyof Events>(event: Name, listener: (...values: Events[Name]) => void): this {
    return this.#add(event, { listener, once: true });
  }

  off<Name extends keyof Events>(event: Name, listener: (...values: Events[Name]) => void): this {
    const listening = this.#listening[event] ?? [];
    const place = listening.findLastIndex((one) => one.listener === listener);
    if (place >= 0) this.#listening[event] = listening.toSpliced(place, 1);
    return this;
  }

  removeAllListeners(event?: keyof Events): this {
    if (event === undefined) this.#listening = Object.create(null);
    else delete this.#listening[event];
    return this;
  }

  listens(event: keyof Events): boolean {
    return (this.#listening[event] ?? []).length > 0;
  }

  emit<Name extends keyof Events>(event: Name, ...values: Events[Name]): boolean {
    const listening = this.#listening[event] ?? [];
    for (const { listener, once } of listening) {
      if (once) this.off(event, listener);
      try {
        listener(...values);
      } catch (error) {
        // Uncaught, for whoever watches over the whole app; the other listeners still get their turn.
        queueMicrotask(() => {
          throw error;
        });
      }
    }
    return listening.length > 0;
  }

  #add<Name extends keyof Events>(event: Name, one: Listening<Events[Name]>): this {
    this.#listening[event] = [...(this.#listening[event] ?? []), one];
    return this;
  }
}
