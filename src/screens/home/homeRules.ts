import { callingNumber } from '../../calls/callerRules';
import type { Contact } from '../../contacts/contact';
import { isConferenceUri as isOwnConferenceUri, isPhoneNumber } from '../../foundation/addresses';
import { userPart } from '../../foundation/addressParts';
import type { ChatMessage } from '../../foundation/chatMessage';
import { CONTACT_UPDATE, LOCATION, METADATA, RECEIPT } from '../../foundation/contentTypes';
import { canReceiveVoiceMemo, canShareLocationWith, isAnonymousUri, isConferenceUri } from './contactPredicates';
import { hasBlank } from './homeTargets';
import type { HomeView } from './readyBoxState';

/** What the home screen shows, and which of its buttons can be pressed. */

type Rule = (view: HomeView) => boolean;

type Picking = Pick<HomeView, 'contactSelectMode' | 'inviteContacts' | 'shareToContacts'>;

/** People are picked who are to get or to join something. */
export const isPickingReceivers = ({ inviteContacts, shareToContacts }: Omit<Picking, 'contactSelectMode'>): boolean =>
  inviteContacts || shareToContacts;

/** For that, or to be changed themselves. */
export const isPicking = (view: Picking): boolean => view.contactSelectMode || isPickingReceivers(view);

const isPhoneInLandscape: Rule = ({ isFolded, isLandscape, isTablet }) => isLandscape && !isTablet && !isFolded;

/** The tabs below the list make room for a keyboard or a keypad. */
export const showNavigationBar: Rule = (view) =>
  !view.selectedContact && !view.keyboardVisible && !showSideKeypad(view);

/** While a chat is open, the field searches in its messages. A text that narrows the list can always be seen. */
export const showSearchBar: Rule = (view) => {
  const { messagesCategoryFilter, searchContacts, searchMessages, selectedContact } = view;
  if (isPickingReceivers(view)) return true;
  if (selectedContact) return searchMessages && messagesCategoryFilter !== 'image';
  const isInUse = searchMessages || searchContacts || view.showAbDialpad || view.targetUri !== '';
  return isInUse || !isPhoneInLandscape(view);
};

export const showCategoryBar: Rule = ({ isFolded, messagesCategoryFilter, searchMessages, selectedContact }) =>
  selectedContact !== null && !isFolded && (searchMessages || messagesCategoryFilter !== null);

export const showSelectionActions: Rule = (view) =>
  view.contactSelectMode && !view.selectedContact && !isPickingReceivers(view);

/** Beside the list, where the height of the window leaves no room for it below the search field. */
export const showSideKeypad: Rule = (view) =>
  view.showAbDialpad &&
  isPhoneInLandscape(view) &&
  !view.selectedContact &&
  !view.shareToContacts &&
  !view.searchMessages &&
  !view.keyboardVisible &&
  !view.showQRCodeScanner;

export const showNoKeyWarning: Rule = ({
  account,
  selectedContact,
  showImportPrivateKeyModal,
  showNoPrivateKeyWarning,
}) => showNoPrivateKeyWarning && account !== null && !showImportPrivateKeyModal && !selectedContact;

/** Whoever is busy with something else isn't told how the app is doing. */
export const showBanners: Rule = (view) =>
  !showSideKeypad(view) &&
  !view.selectedContact &&
  !view.shareToContacts &&
  !view.inviteContacts &&
  !view.searchMessages &&
  !view.showQRCodeScanner;

/** Where the people of the phone's own book are missed. */
export const showPhoneBookBanner: Rule = (view) =>
  view.abPermissionDenied && showBanners(view) && (view.searchContacts || view.targetUri !== '');

/** Only pictures and videos are made smaller. */
export const showFullSizeSwitch: Rule = ({ sharedContent, shareToContacts }) =>
  shareToContacts && sharedContent.some(({ mimeType }) => /^(image|video)\//.test(mimeType ?? ''));

export const showButtonsBar: Rule = (view) => {
  const { msgPlaybackActive, recordArmed, recording } = view.recorderState;
  if (view.fullScreen || msgPlaybackActive || (recordArmed && !recording)) return false;
  if (view.chatReactionMode || view.inviteContacts) return false;
  if (view.shareToContacts) return true;
  if (view.contactIsSharing || view.contactsFilter === 'blocked') return false;
  if (view.searchMessages || view.showQRCodeScanner) return false;
  if (view.selectedContact && view.keyboardVisible && !view.call) return false;
  if (view.selectedContact && view.isTablet) return true;
  return view.targetUri !== '' && !view.isLandscape;
};

const isRecordingOrRecorded: Rule = ({ recorderState: { recording, recordingFile } }) =>
  recording || recordingFile !== null;

/** A memo is being made, heard or waits to be sent. */
const isRecorderBusy: Rule = (view) =>
  isRecordingOrRecorded(view) || view.recorderState.previewRecording || view.recorderState.playRecording;

export const showChatButton: Rule = (view) => !view.selectedContact && !isPickingReceivers(view);

export const showCallButtons: Rule = (view) =>
  !view.conferenceConnecting &&
  !view.call &&
  !isRecorderBusy(view) &&
  !view.shareToContacts &&
  !isAnonymousUri(view.selectedContact?.uri ?? '') &&
  !view.isFolded;

export const showConferenceButton: Rule = (view) =>
  !view.selectedContact &&
  !view.recorderState.recording &&
  !view.recorderState.previewRecording &&
  !view.shareToContacts &&
  !view.inviteContacts;

export const showAudioRecordButton: Rule = ({
  call,
  micPermissionGranted,
  recorderState: { playRecording, recordingFile },
  selectedContact,
}) =>
  !call && canReceiveVoiceMemo(selectedContact) && !recordingFile && !playRecording && micPermissionGranted !== false;

export const showAudioSendButton: Rule = ({ recorderState, selectedContact }) =>
  selectedContact !== null && recorderState.recordingFile !== null;

export const showAudioDeleteButton: Rule = ({ recorderState }) => recorderState.recordingFile !== null;

export const showAudioStopButton: Rule = ({ recorderState }) => recorderState.playRecording;

export const showLocationShareButton: Rule = (view) => {
  const { account, messages, selectedContact, startLocationShare } = view;
  if (!startLocationShare || !selectedContact || !canShareLocationWith(selectedContact)) return false;
  const isOwnAddress = selectedContact.uri.trim().toLowerCase() === account?.id.trim().toLowerCase();
  const known = isSharingWith(view) || isOwnAddress || hasBidirectionalChat(messages[selectedContact.uri]);
  return known && !isRecorderBusy(view);
};

export const isSharingWith = ({
  activeLocationShares,
  selectedContact,
}: Pick<HomeView, 'activeLocationShares' | 'selectedContact'>): boolean =>
  selectedContact !== null && Object.hasOwn(activeLocationShares, selectedContact.uri);

const notWritten = new Set([METADATA, CONTACT_UPDATE, RECEIPT]);

/** Both have written, or one has shared a place before. */
export function hasBidirectionalChat(messages: readonly ChatMessage[] = []): boolean {
  const directions = new Set<string>();
  for (const { contentType, direction, system } of messages) {
    if (system || !contentType || notWritten.has(contentType) || contentType.includes('pgp')) continue;
    if (contentType === LOCATION) return true;
    directions.add(direction ?? '');
    if (directions.has('incoming') && directions.has('outgoing')) return true;
  }
  return false;
}

const addressForm = /^\w+(?:[.-]\w+)*@\w+(?:[.-]\w+)*\.\w{2,}$/;
const isBrokenAddress = (text: string): boolean => text.includes('@') && !addressForm.test(text);
const isPlainNumber = (text: string): boolean => /^[+0]\d+$/.test(userPart(text));

/** Numbers of the server that can be called, but take no texts and no picture. */
const TAKES_NO_TEXT = '3333@';
const TAKES_NO_PICTURE = '4444@';

export const chatDisabledForUri = (address: string): boolean =>
  isConferenceUri(address) || isAnonymousUri(address) || address.includes(TAKES_NO_TEXT);

export const chatButtonDisabled: Rule = ({ selectedContact, shareToContacts, targetUri }) => {
  const text = targetUri.trim();
  if (!text || hasBlank(text) || selectedContact || shareToContacts) return true;
  return isPlainNumber(text) || isBrokenAddress(text) || chatDisabledForUri(text);
};

export const callButtonDisabled: Rule = (view) => {
  const text = view.targetUri.trim();
  if (!text || hasBlank(text) || isAnonymousUri(text)) return true;
  if (view.shareToContacts || isRecordingOrRecorded(view)) return true;
  return !isPhoneNumber(userPart(text)) && isBrokenAddress(text);
};

/** Telephones have no picture, but those who dial into a conference room do. */
export const videoButtonDisabled: Rule = (view) => {
  const text = view.targetUri.trim();
  return (
    text.includes(TAKES_NO_PICTURE) ||
    callingNumber(text, view.defaultConferenceDomain) !== null ||
    callButtonDisabled(view)
  );
};

/** Without a text, the dialog proposes a room. */
export const conferenceButtonDisabled: Rule = (view) => {
  const text = view.targetUri.trim();
  if (!view.canSend() || hasBlank(text) || view.shareToContacts) return true;
  return isPlainNumber(text) || isOwnConferenceUri(text, view.defaultConferenceDomain) || isCallLink(text);
};

function isCallLink(text: string): boolean {
  const [scheme, , , page, ...rest] = text.split('/');
  return scheme === 'https:' && page === 'call' && rest.length === 1;
}

/** Another record of the same contact comes with every message: that is no change. */
export const isSameContact = (one: Contact | null, other: Contact | null): boolean =>
  one && other ? one.id === other.id || one.uri === other.uri : one === other;
