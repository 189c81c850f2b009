import type { DeviceEvents } from '../../src/platform/events';

type Handler = (payload: never) => void;

export function deviceEvents(reportError: (error: unknown) => void): DeviceEvents {
  const handlers = new Map<string, Set<Handler>>();
  return {
    emit(name, payload) {
      const ofName = handlers.get(name);
      for (const handler of Array.from(ofName ?? [])) {
        try {
          if (ofName?.has(handler)) handler(payload as never);
        } catch (error) {
          reportError(error); // one broken listener must not silence the others
        }
      }
    },
    on(name, handler) {
      const own: Handler = (payload) => handler(payload); // the same function may listen twice
      const ofName = handlers.get(name) ?? new Set();
      handlers.set(name, ofName.add(own));
      return { remove: () => void ofName.delete(own) };
    },
  };
}
