export const keysFields = () => ({
  /** The account whose row has been read; no key may be made before. */
  _keysLoadedForAccount: null as string | null,
  /** The account that was signed up on this phone. */
  _enrolledAccountId: null as string | null,
  _keyRegisteredAt: null as number | null,
  _pendingKeyModal: false,
  /** The public key goes out at the next registration. */
  mustSendPublicKey: false,
  sentPublicKeyUris: new Set<string>(),
  lastLookupKey: null as string | null,
  _abRestoreFailedSig: null as string | null,
  _abEscrowVerifiedSig: null as string | null,
});
