import type { KeyStore } from './KeyStore';

export const keysFields = () => ({
  /** The account that was signed up on this phone. */
  _enrolledAccountId: null as string | null,
  /** The user has chosen this phone's pair for this account: it takes the place of a published one, after this sign-in too. */
  _keyChosenFor: null as string | null,
});

export const keysOfAccount = () => ({
  /** The account whose row has been read; no key may be made before. */
  _keysLoadedForAccount: null as string | null,
  _keyRegisteredAt: null as number | null,

  /** What is at work on the keys of one account now. Decisions wait for it. */
  _keyWork: { account: '', running: 0, isDecisionDue: false },

  /** The public key goes out at the next registration. */
  mustSendPublicKey: false,

  /** Addresses of other servers that have the own key. */
  sentPublicKeyUris: new Set<string>(),
  lastLookupKey: null as string | null,
  /** Addresses whose keys were asked for only because their chat was opened. */
  _speculativeLookups: new Set<string>(),

  /** The latest key of the account that the server has named. */
  _publishedKey: '',
  /**
   * What the server has said of people's public keys, and when, by address in lower case. Sealing for a damaged or expired
   * key fails, and the user reads why: it is not "none", which would open what they write.
   */
  _keyAnswers: new Map<string, { key: string | null; unusable: string | null; at: number }>(),
  /** Main addresses that were others before: nobody knows their keys yet. */
  _addressesWithNewKey: new Set<string>(),

  /** Private keys that the account had before, once somebody has asked for them. */
  _formerKeys: null as { account: string; keys: Promise<string[]> } | null,

  _keyStore: null as KeyStore | null,
  /** The latest comparison of the phone with the escrow. */
  _escrowCheck: null as { account: string; done: Promise<void> } | null,
  /** The escrow that could not be opened, and the one that was found good; see `_escrowSignature`. */
  _abRestoreFailedSig: null as string | null,
  _abEscrowVerifiedSig: null as string | null,
  /** The published key for which the escrow was fetched once more. */
  _escrowSoughtFor: null as string | null,

  /** The import dialog is due, but held. */
  _pendingKeyModal: false,
  /** What the import dialog was opened about by itself, and when. */
  _keyQuestion: null as { about: string; at: number } | null,
});
