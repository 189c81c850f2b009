import type { Phone } from '../src/platform/phone';
import type { Subscription } from '../src/platform/subscription';

type Facility = Record<string, (...values: unknown[]) => unknown>;

/** Lends a phone and keeps account of what is not given back: listeners, timers and open databases. */
export function withAccount(phone: Phone): { phone: Phone; held(): string[] } {
  const held = new Map<object | number, string>();

  const listeners = <Name extends keyof Phone>(name: Name): Phone[Name] => {
    const facility = phone[name] as unknown as Facility;
    const counted = Object.entries(facility).map(([method, listen]) => [
      method,
      /^on([A-Z]|$)/.test(method)
        ? (...values: unknown[]) => {
            const subscription = listen.apply(facility, values) as Subscription;
            held.set(subscription, `${name}.${method}(${typeof values[0] === 'string' ? values[0] : ''})`);
            return {
              remove: () => {
                held.delete(subscription);
                subscription.remove();
              },
            };
          }
        : listen,
    ]);
    return Object.fromEntries(counted) as Phone[Name];
  };

  return {
    held: () => [...held.values()],
    phone: {
      ...phone,
      app: listeners('app'),
      window: listeners('window'),
      keyboard: listeners('keyboard'),
      network: listeners('network'),
      callScreen: listeners('callScreen'),
      events: listeners('events'),
      timers: {
        every(ms, run) {
          const id = phone.timers.every(ms, run);
          held.set(id, `every ${ms} ms`);
          return id;
        },
        after(ms, run) {
          const id = phone.timers.after(ms, () => {
            held.delete(id);
            run();
          });
          held.set(id, `after ${ms} ms`);
          return id;
        },
        cancel(id) {
          if (typeof id === 'number') held.delete(id);
          phone.timers.cancel(id);
        },
      },
      databases: {
        async open(name) {
          const database = await phone.databases.open(name);
          held.set(database, `database ${name}`);
          return {
            ...database,
            async close() {
              await database.close();
              held.delete(database);
            },
          };
        },
      },
    },
  };
}
