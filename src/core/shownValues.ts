import type { Contact } from '../contacts/contact';
import { userPart } from '../foundation/addressParts';
import type { ChatMessage } from '../foundation/chatMessage';
import { lastAnswer } from '../foundation/lastAnswer';
import type { AppState } from './state';

/** What more than one part of the home screen shows, worked out of the state. */

export const shownName = ({ accountId, displayName }: Pick<AppState, 'accountId' | 'displayName'>): string =>
  displayName || userPart(accountId);

/** While the first import of the address book holds it on, the user sees what he chose himself. */
export const shownDnd = ({
  accountSetting,
  _setupDndActive,
}: Pick<AppState, 'accountSetting' | '_setupDndActive'>): boolean =>
  !_setupDndActive && Boolean(accountSetting['privacy']?.['dnd']);

/** Of the contact whose chat is open, else the user's own. */
export function shownPublicKey({
  accountId,
  keys,
  selectedContact,
}: Pick<AppState, 'accountId' | 'keys' | 'selectedContact'>): string | null {
  const own = keys?.public || null;
  if (!selectedContact) return own;
  return selectedContact.publicKey || (selectedContact.uri === accountId ? own : null);
}

const messagesOf = lastAnswer(
  (contact: Contact | null, messages: ChatMessage[]): Record<string, ChatMessage[]> =>
    contact ? { [contact.uri]: messages } : {},
);

/** The open chat's messages, under its contact's address. */
export const openMessages = ({ contactMessages, selectedContact }: AppState): Record<string, ChatMessage[]> =>
  messagesOf(selectedContact, contactMessages);
