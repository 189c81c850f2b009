export type Realm = Window & typeof globalThis;

/**
 * Lends something of the shell to one run of the app. Calls stay direct and synchronous. What crosses is copied into the
 * realm that gets it, so `instanceof` holds there, and nothing crosses any more once the run is over.
 */
export function lend<T>(thing: T, to: Realm, over: AbortSignal, from: Realm = window): T {
  // Long answers are mostly texts and numbers, which belong to no realm.
  const pass = (value: unknown): unknown => (isPlain(value) ? value : lend(value, to, over, from));
  const giveBack = (value: unknown): unknown => lend(value, from, over, to);
  const cross = (value: unknown): unknown => {
    if (typeof value === 'function') {
      return (...values: unknown[]): unknown => {
        if (over.aborted) return new to.Promise(() => undefined); // whoever waits for it stops there
        try {
          return pass(value(...values.map(giveBack)));
        } catch (error) {
          throw pass(error);
        }
      };
    }
    if (isPlain(value)) return value;
    if (Array.isArray(value)) return to.Array.from(value, pass);
    if (Object.getPrototypeOf(value) === from.Object.prototype) {
      const copy = new to.Object() as Record<string, unknown>;
      for (const name of Object.keys(value))
        if (name !== '__proto__') copy[name] = pass((value as Record<string, unknown>)[name]);
      return copy;
    }
    if (value instanceof from.Promise) {
      return new to.Promise(
        (ok, failed) =>
          void value.then(
            (answer) => over.aborted || ok(pass(answer)),
            (error) => over.aborted || failed(pass(error)),
          ),
      );
    }
    if (value instanceof from.Error)
      return Object.assign(new to.Error(value.message), { name: value.name, stack: value.stack }, value);
    if (value instanceof from.Uint8Array) return new to.Uint8Array(value.buffer, value.byteOffset, value.byteLength);
    return value; // a stream, a blob, a signal: the browser itself takes them from any realm
  };
  return cross(thing) as T;
}

function isPlain(value: unknown): value is string | number | boolean | null | undefined {
  return value === null || (typeof value !== 'object' && typeof value !== 'function');
}
