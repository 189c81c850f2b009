import type { ServerConfiguration } from './serverConfiguration';

export const accountsFields = () => ({
  /** An explicit sign-in is wanted, also for an account that was never verified. */
  signIn: false,
  /** Stops everything that works for the account until the next sign-in. */
  signOut: false,
  /** By domain. */
  configurations: {} as Record<string, ServerConfiguration>,
  registrationRetryCount: 0,
  registrationRetryTimer: null as number | null,
  /** Tries again to write settings that the server has not taken. */
  _reconciliationTimer: null as number | null,
});
