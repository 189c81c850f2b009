/*
 * Gathers what the contact list needs from the application root: values of its state, the state of
 * picking contacts, and the operations on them. The values are read at the moment of the call, so
 * a later state shows only after another call.
 */
import type { Nuvra } from '../../core/Nuvra';
import { openMessages } from '../../core/shownValues';

const contactListProps = ({ state }: Nuvra) => ({
  allContacts: state.allContacts,
  graveyardContacts: state.graveyardContacts,
  favoriteUris: state.favoriteUris,
  blockedUris: state.blockedUris,
  defaultConferenceDomain: state.defaultConferenceDomain,
  myInvitedParties: state.myInvitedParties,
  /** By address: the open chat's messages. */
  messages: openMessages(state),
});

const contactPickingProps = ({ state }: Nuvra) => ({
  shareToContacts: state.shareToContacts,
  contactSelectMode: state.contactSelectMode,
  selectedContacts: state.selectedContacts,
  mergeKeeperId: state.mergeKeeperId,
  /** Whose messages or files are being shared. */
  sourceContact: state.sourceContact,
});

/**
 * The functions are handed over without their root, so each has to work when it is called on its
 * own.
 */
const contactListOperations = (root: Nuvra) => ({
  newContactFunc: root.newSyntheticContact,
  refreshAccountInfo: root._refreshAccountInfoNow,
  toggleBlocked: root.toggleBlocked,
  reviveContact: root._reviveContact,
  editDeletedContact: root.editDeletedContact,
  blockDeletedContact: root.blockDeletedContact,
  hardDeleteContacts: root.hardDeleteContacts,
  deletedContactsMessageCount: root.deletedContactsMessageCount,
  contactHasStoredMessages: root.contactHasStoredMessages,
  ejectContact: root.ejectContact,
});

/**
 * Of two equal names the later group would win, so names must stay distinct across the three.
 */
export const contactListProperties = (root: Nuvra) => ({
  ...contactListProps(root),
  ...contactPickingProps(root),
  ...contactListOperations(root),
});
