/** What to tell the user of a failure that speaks for itself, or doesn't. */
export const failureText = (failure: unknown, otherwise: string): string =>
  (failure instanceof Error && failure.message) || otherwise;
