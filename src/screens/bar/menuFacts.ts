import type { Contact } from '../../contacts/contact';
import { isAnonymous, isConferenceUri } from '../../foundation/addresses';
import { FILE } from '../../foundation/contentTypes';
import { phone } from '../../platform/phone';
import { isConference } from './barTitle';
import { locationFacts } from './locationFacts';
import type { ContactMenuFacts, MainMenuFacts, MenuFacts } from './menuEntries';
import type { NavigationBarProps } from './route';

const commonFacts = ({ canSend, inCall, isFolded, publicKey }: NavigationBarProps): MenuFacts => ({
  isFolded,
  isInCall: inCall,
  isConnected: canSend(),
  hasPublicKey: Boolean(publicKey),
});

export const mainMenuFacts = (props: NavigationBarProps): MainMenuFacts => ({
  ...commonFacts(props),
  isSyncing: props.syncConversations,
  autoAnswers: props.autoAnswerMode,
  mayAutoAnswer: phone.device.os === 'ios' && props.hasAutoAnswerContacts,
});

export function contactMenuFacts(contact: Contact, props: NavigationBarProps): ContactMenuFacts {
  const { tags, uri } = contact;
  const { accountId, contentTypes, messages, sessionButtons } = props;
  return {
    ...commonFacts(props),
    isConference: isConference(contact),
    isRoom: isConferenceUri(uri, props.defaultConferenceDomain),
    isAnonymous: isAnonymous(uri),
    isBlocked: tags.includes('blocked'),
    isFavorite: tags.includes('favorite'),
    isTest: tags.includes('test'),
    isMyself: isOwnAddress(uri, accountId),
    hasMessages: hasMessages(contact, messages),
    hasFiles: messages[uri]?.some(({ contentType }) => contentType === FILE) ?? false,
    hasPausedTransfers: Boolean(contentTypes['paused']),
    isAutoDialed: props.autoDialer.uri === uri,
    isDeveloper: props.devMode,
    rejectsAnonymous: props.rejectAnonymous,
    hasCallButtons: sessionButtons?.callButtons ?? false,
    hasLocationButton: sessionButtons?.locationShare ?? false,
    location: locationFacts(contact, props),
  };
}

/** Beside files. */
export const hasMessages = (contact: Contact | null, messages: NavigationBarProps['messages']): boolean =>
  (contact && messages[contact.uri]?.some(({ contentType }) => contentType !== FILE)) ?? false;

export const isOwnAddress = (address: string, accountId: string): boolean =>
  address.trim().toLowerCase() === accountId.trim().toLowerCase();
