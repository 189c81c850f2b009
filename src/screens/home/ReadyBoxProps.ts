import type { PhoneBookEntry } from '../../contacts/state';
import type { Contact } from '../../contacts/contact';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import type { KeyStatus } from '../../keys/state';
import type { SharedContent } from '../../transfer/state';
import type { KeptMemos } from '../chat/audio/keptMemos';
import type { ContactsListBoxProps, FromHomeScreen } from '../contacts/ContactsListBoxProps';
import type { RoomChoice } from './ConferenceModal';

export interface CallMedia {
  audio?: boolean;
  video?: boolean;
}

/** An address that a link from outside puts into the dial field; each is taken once, by its id. */
export interface DialSignal {
  uri: string;
  /** As the link wrote it. */
  raw: string;
  id: string;
}

/** What the home screen offers at this moment, so that the navigation bar doesn't offer it again. */
export interface SessionButtons {
  callButtons: boolean;
  locationShare: boolean;
}

export interface HomeState {
  isFolded: boolean;
  keyboardVisible: boolean;
  /** The screen is drawn under a conference that is still connecting. */
  conferenceConnecting: boolean;
  keyStatus: KeyStatus;
  keyEscrowChecked: boolean;
  /** The first one, or another, is being made. */
  generatingKey: boolean;
  showImportPrivateKeyModal: boolean;
  autoAnswerMode: boolean;
  hasAutoAnswerContacts: boolean;
  appDnd: boolean;
  contactsSyncing: boolean;
  missedCalls: string[];
  addressBookContacts: PhoneBookEntry[];
  graveyardCount: number;
  /** Grows each time contacts go to the Deleted folder. */
  gotoDeletedSignal: number;
  searchContacts: boolean;
  /** The user has refused the phone's own contacts. */
  abPermissionDenied: boolean;
  dialUriSignal: DialSignal | null;
  showQRCodeScanner: boolean;
  historyFilter: string | null;
  navigationItems: { today: boolean; recent: boolean; conference: boolean };
  showConferenceModal: boolean;
  remoteConferenceRoom: string | null;
  remoteConferenceDomain: string | null;
  chatReactionMode: boolean;
  keptMemos: KeptMemos;
  sharedContent: SharedContent[];
  resizeContent: boolean;
  /** Tells for a moment that nothing is left to fetch. */
  storageUpToDate: boolean;
  contactIsSharing: boolean;
}

export interface HomeOperations {
  startCall(address: string, media: CallMedia): Promise<void>;
  startConference(room: string, options?: RoomChoice): Promise<void>;
  /** To the running call. */
  goBackFunc(): void;
  showConferenceModalFunc(): void;
  hideConferenceModalFunc(): void;
  /** Those who were picked are called into the running conference. */
  invitePickedContacts(): Promise<void>;
  /** Nobody else is invited: back into the room. */
  finishInvite(): void;
  selectContact(contact: Contact | null): void;
  createChatContact(typed: string): Promise<void>;
  loadPhoneAddressBook(): Promise<void>;
  updateSelection(address: string): void;
  enterContactSelectMode(contact: Contact): void;
  enterContactSelectModeAll(addresses?: string[]): void;
  exitContactSelectMode(): void;
  softDeleteContacts(addresses: string[]): Promise<void>;
  mergeContacts(addresses: string[]): Promise<void>;
  restoreContacts(addresses: string[]): Promise<void>;
  loadGraveyardContacts(): Promise<void>;
  restoreGraveyardContacts(addresses: string[]): Promise<void>;
  ejectContacts(addresses: string[]): Promise<void>;
  onContactsFilterChange(filter: string | null): void;
  onSessionButtonsChange(buttons: SessionButtons): void;
  onDialUriConsumed(id: string): void;
  toggleSearchContacts(): void;
  toggleSearchMessages(): void;
  toggleQRCodeScannerFunc(): void;
  cancelQRCodeScanner(): void;
  filterHistoryFunc(filter: string | null): void;
  togglePinned(): void;
  toggleDnd(): Promise<void>;
  toggleResizeContent(): void;
  markAudioMessageDisplayed(message: ChatMessage): void;
  sendPeaksMessage(address: string, id: string, peaks: { l: number[]; r: number[] }): Promise<void>;
  shareContent(): Promise<void>;
  cancelShareContent(): void;
  vibrate(): void;
  /** Only while a conference connects. */
  cancelConnectingConference?: (() => void) | undefined;
  requestMicPermission(origin: string): Promise<boolean>;
  sendConsumedMessage(transfer: FileTransferMetadata, percent: number): Promise<void>;
  /** Absent until the phone can share places. */
  startLocationShare?(): void;
}

/** Most of it goes on to the contact list and the chat as it is. */
export interface ReadyBoxProps extends Omit<ContactsListBoxProps, keyof FromHomeScreen>, HomeState, HomeOperations {}
