import keys from './keys.json';

export const PASSWORD = 'Secret1x';

const people = {
  alice: 'alice@alpha.test',
  bob: 'bob@alpha.test',
  carol: 'carol@alpha.test',
  mallory: 'mallory@alpha.test',
  dora: 'dora@beta.test',
  /** Gets what people send from their logs. */
  support: 'support@alpha.test',
} as const;
export type Name = keyof typeof people;

export const everybody = Object.keys(people) as Name[];
export const addressOf = (name: Name): string => people[name];

export interface Keys {
  public: string;
  private: string;
  /** What a phone of theirs has left with the server, in base64. The password opens it, here without costly hashing. */
  escrow: string;
}

/**
 * Making a pair takes seconds, so theirs were made once: some as the app makes them, and most on a curve, which opens
 * messages quickly.
 */
export const keysOf = (name: Name): Keys => keys[people[name]];
