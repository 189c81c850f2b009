import { type PgpEngine, pgpEngine } from '../../phone/run/pgpEngine';

export const answer = (name: keyof PgpEngine, ...given: unknown[]): unknown =>
  (pgpEngine[name] as (...values: unknown[]) => unknown)(...given);
