export const addressBookFields = () => ({});

export const addressBookOfAccount = () => ({
  /** Whose contacts were declared settled last. */
  _abImportDoneForAccount: null as string | null,
  /** The server's contacts have arrived since the sign-in. */
  _abServerFetched: false,
});
