import type { Connection } from '../src/nuvrartc/types';

/** A connection over which nothing comes. */
export const idleConnection = (more: Partial<Connection> = {}): Connection =>
  ({
    state: 'ready',
    addressbook: { contacts: [], groups: [] },
    lookupPublicKey: () => undefined,
    reconnect: () => undefined,
    removeAccount: () => undefined,
    removeAllListeners: () => undefined,
    close: () => undefined,
    ...more,
  }) as unknown as Connection;
