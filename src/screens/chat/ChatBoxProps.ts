import type { PstnRules } from '../../accounts/signingIn/serverConfiguration';
import type { Contact, MessagesMetadata } from '../../contacts/contact';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import type { LocationLink } from '../../foundation/mapLinks';
import type { AccountKeys } from '../../keys/state';
import type { LocationPayload } from '../../location/payload';
import type { LocationState } from '../../location/state';
import type { Draft } from '../../messaging/fields';
import type { MessageNotes } from '../../messaging/metadataLookups';
import type { Account, AnyCall } from '../../nuvrartc/types';
import type { AppState, Insets } from '../../platform/app';
import type { TransferProgress } from '../../transfer/state';

export type MessageCategory = 'text' | 'links' | 'audio' | 'image' | 'video' | 'location' | 'other';
export type OrderBy = 'timestamp' | 'size';
export type SortOrder = 'desc' | 'asc';

export interface ConversationFilter {
  category?: MessageCategory | null;
  pinned?: boolean;
  dateFrom?: Date | number | null;
  dateTo?: Date | number | null;
  /** Who asks, for the log. */
  origin?: string;
}

export interface MeetingRequestReference {
  fromUri: string;
  requestId: string;
  expiresAt: number | null;
}

/** How the screen lies, and what covers it. */
export interface ScreenProps {
  orientation: 'portrait' | 'landscape';
  isLandscape: boolean;
  isTablet: boolean;
  insets: Insets;
  /** Null until the bar was measured. */
  appBarHeight: number | null;
  fontScale: number;
  dark: boolean;
  appState: AppState | null;
  /** A viewer fills the screen. */
  fullScreen: boolean;
  setFullScreen(fullScreen: boolean): void;
  /** Given when the password was changed elsewhere. */
  signInAnew: (() => void) | null;
}

export interface ConversationProps {
  /** By address in lower case. They outlast the screen. */
  drafts: Map<string, Draft>;
  selectedContact: Contact | null;
  /** Newest first. Every load makes a new list. */
  contactMessages: ChatMessage[];
  messagesMetadata: MessagesMetadata;
  messagesMetadataById: ReadonlyMap<string, MessageNotes>;
  messagesMetadataByOriginalId: ReadonlyMap<string, MessageNotes>;
  transferProgress: Record<string, TransferProgress>;
  /** There is no earlier page. */
  totalMessageExceeded: boolean;
  /** How many pages are loaded, as text. */
  messageZoomFactor: string;
  /** Only pinned messages are listed. */
  /** The user has never written to the other side. */
  isStrangersChat: boolean;
  /** The filter lets more through than can be shown. */
  isFilterCut: boolean;
  /** What shown messages answer, and that is not among them. */
  quotedMessages: ChatMessage[];
  pinned: boolean;
  searchMessages: boolean;
  /** Contacts are being picked for a call: no chat shows. */
  inviteContacts: boolean;
  /** The peer is typing. */
  isTyping: boolean;
  /** Each change asks for the newest message. */
  chatScrollTrigger: number;
  keys: AccountKeys | null;
  account: Account | null;
  myDisplayName: string;
  call: AnyCall | null;
  defaultDomain: string;
  pstnRules: PstnRules;
}

export interface ConversationOperations {
  lookupContact(address: string): Contact | null;
  getMessages(contact: Contact | string, filter?: ConversationFilter): Promise<ChatMessage[]>;
  getContactDateIndex(
    contact: Contact | string,
    category?: MessageCategory | null,
    options?: { pinned?: boolean },
  ): Promise<{ day_id: string; count: number }[]>;
  loadEarlierMessages(filter?: { category?: MessageCategory | null; pinned?: boolean }): Promise<void>;
  confirmRead(address: string, reason: string): Promise<void>;
  sendMessage(address: string, message: ChatMessage, contentType?: string): Promise<boolean>;
  reSendMessage(message: ChatMessage, address: string): Promise<void>;
  deleteMessage(
    id: string,
    address: string,
    remote?: boolean,
    alsoLaterThatDay?: boolean,
    reason?: string | null,
  ): Promise<void>;
  deleteFiles(address: string, ids?: string[], remote?: boolean, options?: Record<string, unknown>): Promise<void>;
  canSend(): boolean;
  pinMessage(id: string): Promise<void>;
  unpinMessage(id: string): Promise<void>;
  forwardMessagesFunc(messages: ChatMessage[], source: string): void;
  postSystemNotification(text: string): void;
  setChatReactionMode(on: boolean): void;
}

export interface FileOperations {
  downloadFile(metadata: FileTransferMetadata, byUser?: boolean, cancel?: boolean): Promise<void>;
  autoDownloadFile(metadata: FileTransferMetadata, options?: { viewport?: boolean; ignoreAge?: boolean }): void;
  uploadFile(metadata: FileTransferMetadata, cancel?: boolean): Promise<void>;
  decryptFunc(metadata: FileTransferMetadata, force?: boolean): Promise<void>;
  updateFileTransferMetadata(metadata: FileTransferMetadata, key: string, value: unknown): Promise<void>;
  openLogAttachment(path: string, sender: string): Promise<void>;
  file2ChatMessage(item: unknown, address?: string): Promise<ChatMessage | null>;
  requestCameraPermission(): Promise<boolean>;
  requestStoragePermission(): Promise<boolean | undefined>;
}

/** What the user looks for, and in which order it is listed. */
export interface ListingProps {
  /** What is typed in the address field. */
  targetUri: string;
  /** The selected contact is shown as a chat. */
  chat: boolean;
  messagesCategoryFilter: MessageCategory | null;
  orderBy: OrderBy;
  sortOrder: SortOrder;
  searchString: string;
  clearMessageSearch(): void;
  toggleSearchMessages(): void;
  clearMessageCategoryFilter(): void;
  markAudioMessageDisplayedFunc(message: ChatMessage): void;
}

/** The recorder of voice memos belongs to the home screen. */
export interface RecorderProps {
  /** Also while it is only armed. */
  isAudioRecording: boolean;
  audioArmed: boolean;
  /** A finished memo that waits to be sent or thrown away. */
  recordingFile: string | null;
  playRecording: boolean;
  canRecordAudio: boolean;
  recordAudio(): void;
  sendAudioFile(): void;
  stopAudioPlayerFunc(): void;
}

/** An operation that is absent isn't offered. */
export interface CallRecordOperations {
  openCallTrace?(trace: Record<string, unknown>): Promise<void>;
  openQosSummary?(qos: Record<string, unknown>): Promise<void>;
}

export interface LocationProps
  extends Pick<LocationState, 'localOwnerCoordsByMid' | 'activeRemoteSharesByUri' | 'incomingLocationShareUris'> {
  /** By bubble id. */
  locationData: Record<string, LocationPayload[]>;
  /** By address: shared by any of the user's devices. */
  activeLocationShares: Record<string, unknown>;
  /** Another list whenever a share of the user starts, pauses or ends. */
  shareRows: LocationState['shareRows'];
  /** While the user picks something to send, the home screen hides its buttons. */
  contactStartShare(): void;
  contactStopShare(): void;
  promptMeetingRequest(request: MeetingRequestReference): Promise<void>;
  rejectMeetingRequest(request: MeetingRequestReference): Promise<void>;
  isMeetingRequestAcceptable(requestId: string, expiresAt: number | null): boolean;
  pauseLocationShare(address: string, shareId: string): boolean;
  resumeLocationShare(address: string, shareId: string, metadata: ChatMessage['metadata']): boolean;
  getLocationShareState(address: string, shareId: string): 'active' | 'paused' | 'stopped';
  meetMeAt(address: string, link: LocationLink): Promise<void>;
}

/** All that the chat screen knows and can do. */
export interface ChatBoxProps
  extends ScreenProps,
    ConversationProps,
    ConversationOperations,
    FileOperations,
    ListingProps,
    RecorderProps,
    CallRecordOperations,
    LocationProps {}
