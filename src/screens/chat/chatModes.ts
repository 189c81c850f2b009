import { isAnonymous, isConferenceUri, isPhoneNumber } from '../../foundation/addresses';
import type { AccountKeys } from '../../keys/state';
import type { ChatBoxProps } from './ChatBoxProps';

/** The account has keys, but not the one that opens and signs messages. Keys that are still to be read don't count. */
export const lacksPrivateKey = (keys: AccountKeys | null): boolean => keys !== null && !keys.private;

type Writing = Pick<ChatBoxProps, 'chat' | 'keys' | 'selectedContact'>;

/** In this chat, whatever else the screen is used for at the moment. */
export function canWrite({ chat, keys, selectedContact }: Writing): boolean {
  if (lacksPrivateKey(keys)) return false;
  if (!selectedContact) return chat;
  const { uri } = selectedContact;
  return !isConferenceUri(uri) && !isPhoneNumber(uri) && !isAnonymous(uri);
}

/** Nothing can be written now: there is no composer, no answering by a swipe, and no reaction. */
export const isReadOnly = (props: Writing & Pick<ChatBoxProps, 'searchMessages'>): boolean =>
  !canWrite(props) || (props.selectedContact !== null && props.searchMessages);
