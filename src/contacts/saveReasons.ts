/**
 * Who hears of a save: the user's other devices too, only this phone, or nobody, since it only repeats what happened
 * elsewhere.
 */
type Audience = 'everywhere' | 'here' | 'known already';

const audiences = {
  addContact: 'everywhere',
  chat: 'everywhere',
  editContact: 'everywhere',
  saveConference: 'everywhere',
  toggleBlocked: 'everywhere',
  toggleCaregiver: 'everywhere',
  toggleFavorite: 'everywhere',

  'addressbook-attr-adopt': 'known already',
  'addressbook-conf-name': 'known already',
  'addressbook-foldlink': 'known already',
  'addressbook-group-adopt': 'known already',
  'addressbook-import': 'known already',
  'addressbook-migrate': 'known already',
  'addressbook-migrate-foldlink': 'known already',
  'addressbook-orphan-relink': 'known already',
  'addressbook-replicate-id': 'known already',
  journal: 'known already',
  saveHistory: 'known already',

  'Local AddressBook': 'here',
  'PGP key generated': 'here',
  addHistoryEntry: 'here',
  'address-book-name': 'here',
  addressMoved: 'here',
  autoanswerTagRepair: 'here',
  blockDeletedContact: 'here',
  'bulk-delete': 'here',
  callreturn: 'here',
  calls: 'here',
  'conference invite': 'here',
  decryptMessage: 'here',
  'dedup-remote-id': 'here',
  deletePublicKey: 'here',
  deletedGroup: 'here',
  enrollment: 'here',
  fcmDisplayName: 'here',
  getMessages: 'here',
  imported: 'here',
  'incomingMessageFromPush:autoCreate': 'here',
  'incomingMessageFromPush:location': 'here',
  incomingRequest: 'here',
  'init name': 'here',
  'init tags': 'here',
  'init uri': 'here',
  iosPushDisplayName: 'here',
  lookup: 'here',
  messagePushDisplayName: 'here',
  'messages-deleted': 'here',
  missedCallDnd: 'here',
  missedCallForeground: 'here',
  outgoingMessage: 'here',
  'outgoingMessage:autoCreate': 'here',
  placeCallRecording: 'here',
  pushDisplayName: 'here',
  requestTimeout: 'here',
  resetUnreadCount: 'here',
  saveIncomingLocationSharing: 'here',
  saveIncomingMessage: 'here',
  saveOutgoingChat: 'here',
  savePublicKey: 'here',
  savePublicKeySync: 'here',
  shareLocationPrefs: 'here',
  'silent-support-sort-restore': 'here',
  toggleAutoAnswer: 'here',
  updateHistoryEntry: 'here',
  'updateHistoryEntry:fanout': 'here',
  videoCallPrefs: 'here',
  wssDisplayName: 'here',
  zrtpReset: 'here',
  zrtpRs1: 'here',
  zrtpRs1Clear: 'here',
  zrtpVerified: 'here',
} as const satisfies Record<string, Audience>;

/** Why a contact is stored. The log shows it. */
export type SaveReason = keyof typeof audiences;

/** Whether the server's address book hears of it, and with it the user's other devices. */
export const isReplicated = (reason: SaveReason): boolean => audiences[reason] === 'everywhere';

/** Whether it only repeats what happened elsewhere. */
export const isSynchronisation = (reason: SaveReason): boolean => audiences[reason] === 'known already';
