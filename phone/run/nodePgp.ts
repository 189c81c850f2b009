import type { AskPgp } from './pgp';

/** The engine in the same thread, loaded when it is first needed: most tests never do. */
export const nodePgp: AskPgp = (async (name: keyof typeof import('./pgpEngine').pgpEngine, ...given: unknown[]) => {
  const { pgpEngine } = await import('./pgpEngine');
  return (pgpEngine[name] as (...values: unknown[]) => Promise<unknown>)(...given);
}) as AskPgp;
