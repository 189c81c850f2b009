import type { RoomLinkSettings } from '../../conference/ShareConferenceLinkModal';
import type { LastPlan } from '../../calls/AutoDialerModal';
import type { AutodialerPlan } from '../../calls/Autodialer';
import type { AskForLinks } from '../../calls/links/useCallLinks';
import type { PaymentAccount } from '../../accounts/paymentDetails';
import type { ServerAccountInfo } from '../../accounts/signingIn/serverConfiguration';
import type { Contact } from '../../contacts/contact';
import type { ContactForm } from '../../contacts/contactForm';
import type { DataSource } from '../../export/exportDataProvider';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { AnyCall, Connection, RegistrationState } from '../../nuvrartc/types';
import type { PreferencesProps } from '../../preferences/PreferencesProps';
import type { LocationSharingManager } from '../../location/LocationSharingManager';
import type { LocationSimulator } from '../../location/LocationSimulator';
import type { ActiveShareRow } from '../../location/state';
import type { HistoryFilter } from '../../messaging/historyRules';
import type { FreeSpaceFilter, FreeSpaceInventory, FreedSpace, StoredTransfer } from '../../transfer/freeSpaceRules';
import type { TransferFilter } from '../../transfer/transferFilter';
import type { SessionButtons } from '../home/ReadyBoxProps';

/** What the bar and its menus show. */
export interface BarProps {
  accountId: string;
  displayName: string;
  selectedContact: Contact | null;
  allContacts: Contact[];
  /** The open contact's, or the user's own. */
  publicKey: string | null;
  /** By address: the open chat's messages. */
  messages: Record<string, ChatMessage[]>;
  connection: Connection | null;
  registrationState: RegistrationState | null;
  registerErrorCode: string | null;
  call: AnyCall | null;
  inCall: boolean;
  /** The user has left the screen of a call that they have placed or answered. */
  hasCallBehind: boolean;
  /** The call is established. */
  callActive: boolean;
  localMedia: MediaStream | null;
  /** A notice that needs no answer. */
  systemMessage: string | null;
  isTablet: boolean;
  isFolded: boolean;
  isLandscape: boolean;
  searchMessages: boolean;
  searchContacts: boolean;
  inviteContacts: boolean;
  /** Something shared waits for its receivers. */
  sharingAction: boolean;
  dnd: boolean;
  firstSyncPending: boolean;
  journalSyncActive: boolean;
  syncConversations: boolean;
  syncPercentage: number;
  /** Each new one opens the contact editor. */
  editContactRequest: { contact: Contact; at: number } | null;
  activeContactsFilter: string | null;
  sessionButtons: SessionButtons | null;
  contentTypes: Record<string, boolean>;
  hasAutoAnswerContacts: boolean;
  autoAnswerMode: boolean;
  rejectAnonymous: boolean;
  defaultConferenceDomain: string;
}

export interface BarOperations {
  onAppBarHeightChange(height: number): void;
  canSend(): boolean;
  goBackFunc(): void;
  goBackToCallFunc(): void;
  toggleDnd(): Promise<void>;
  toggleSearchMessages(): void;
  toggleSearchContacts(): void;
  startCall(address: string, media: { audio: boolean; video: boolean }): Promise<void>;
  startConference(room: string, options: { audio: boolean; video: boolean; participants: string[] }): Promise<void>;
  showConferenceModalFunc(): void;
  saveConference(room: string, invitees: string[], name?: string | null, muted?: boolean | null): Promise<void>;
  toggleAutoAnswerMode(): void;
  toggleFavorite(contact: Contact): void;
  toggleBlocked(contact: Contact): void;
  softDeleteContacts(addresses: string[]): Promise<void>;
  toggleRejectAnonymous(): Promise<void>;
  toggleCallMeMaybeModal(): void;
  resumeTransfers(): void;
  showLogs(): Promise<void>;
}

export interface KeyProps {
  showExportPrivateKeyModal: boolean;
  showExportPrivateKeyModalFunc(): void;
  hideExportPrivateKeyModalFunc(): void;
  exportKey(code: string, byEmail: boolean): Promise<boolean>;
  /** Another pair takes the place of the present one. */
  generateKeysFunc(): Promise<void>;
  showImportModal(): void;
  showRestoreKeyModalFunc(): void;
  sendPublicKey(address: string): Promise<void>;
}

/** What the dialogs about the user's own account show and do. */
export interface AccountProps {
  accountPasswords: Record<string, string>;
  deleteAccountUrl: string | null;
  accountInfo: ServerAccountInfo | null;
  showPaymentInfoModal: boolean;
  /** "donate" or "credit". */
  paymentInfoReason: string;
  paymentAccounts: PaymentAccount[];
  logout(): void;
  switchAccount(accountId: string, password: string): Promise<void>;
  togglePaymentInfoModal(reason?: string): void;
  refreshAccountInfo(): Promise<ServerAccountInfo | null>;
  requestServerDeleteAccount(): Promise<{ email?: string; client_request_id?: string }>;
  abortServerDeleteAccount(): Promise<unknown>;
  deleteAccount(): Promise<void>;
}

/** What the forms for contacts, and for the user's own details, show and do. */
export interface ContactProps {
  /** Every tag that some contact carries. */
  existingGroups(): string[];
  organization: string;
  email: string;
  defaultDomain: string;
  readReceipts: boolean;
  rejectNonContacts: boolean;
  myAccountPhoneNumber: string;
  currentPassword: string;
  accountInfoError: string | null;
  /** The server can be asked about the account. */
  accountInfoAvailable: boolean;
  saveContactByUser(form: ContactForm, edited?: Contact | null): Promise<void>;
  refreshAddressBook(): Promise<void>;
  contactHasStoredMessages(address: string): Promise<boolean>;
  deletePublicKey(address: string): Promise<void>;
  toggleReadReceipts(): Promise<void>;
  toggleRejectNonContacts(): Promise<void>;
  setMyAccountPhoneNumber(number: string): void;
  readDevicePhoneNumber(): Promise<string>;
  openPaymentInfoModalCredit(): void;
  openSetCallerIdModal(): void;
  setServerCallerId(callerId: string): Promise<unknown>;
  setServerEmail(email: string): Promise<unknown>;
  changeSipPassword(password: string): Promise<unknown>;
}

export interface AutoDialerProps {
  /** Whom it calls, or null, and how it was set last. */
  autoDialer: { uri: string | null } & LastPlan;
  startAutoDialer(contact: Contact, plan: AutodialerPlan): void;
  toggleAutoDialer(contact: Contact): void;
}

/** What the dialogs that free space or fetch messages anew show and do. */
export interface StorageProps {
  filteredMessageIds: string[];
  transferedFiles: Record<string, string[]>;
  transferedFilesSizes: Record<string, number>;
  getTransferedFiles(address: string, filter: TransferFilter): Promise<void>;
  deleteMessages(address: string, remote: boolean, filter: HistoryFilter): Promise<void>;
  deleteFiles(address: string, ids: string[], remote: boolean, options: TransferFilter): Promise<void>;
  loadFreeSpaceInventory(): Promise<FreeSpaceInventory>;
  freeUpSpace(rows: StoredTransfer[], filter: FreeSpaceFilter, announce?: boolean): Promise<FreedSpace | null>;
  refetchMessages(days?: number, address?: string | null): Promise<void>;
  backupContacts(): Promise<unknown>;
  backupMessages(): Promise<unknown>;
  openImportContacts(): Promise<void>;
  openRestoreMessages(): Promise<void>;
  userAgent: string;
  exportSource(): Promise<DataSource>;
  announceDataExport(server: string, key: string, enc: string): Promise<void>;
  beginDnd(): Promise<void>;
  endDnd(): Promise<void>;
}

/** What the user shares of their place, and who looks after it. */
export interface BarLocation {
  shareRows: readonly ActiveShareRow[];
  locationEngine: Pick<
    LocationSharingManager,
    | 'getActiveSharesRowsForModal'
    | 'getStartableLiveTypes'
    | 'pauseLocationSharing'
    | 'requestPeerLocation'
    | 'resumeLocationSharing'
    | 'showShareLocationModal'
    | 'stopLocationSharing'
    | '_dumpActiveShareSessions'
  >;
  simulator: Pick<LocationSimulator, 'start' | 'startRandomWalk' | 'startUntilReturn' | 'stopAll'>;
}

/** What the dialogs on the app itself, and on reaching the user, show and do. */
export interface ReachingProps {
  currentVersion: string;
  showCallMeMaybeModal: boolean;
  publicUrl: string;
  temporaryCallLinks: boolean;
  hideCallMeMaybeModal(): void;
  linkSettings(): RoomLinkSettings;
  callLinks: AskForLinks;
  postSystemNotification(title: string, options?: { body?: string }): void;
}

export interface NavigationBarProps
  extends BarProps,
    AutoDialerProps,
    BarLocation,
    BarOperations,
    AccountProps,
    ContactProps,
    KeyProps,
    PreferencesProps,
    ReachingProps,
    StorageProps {}
