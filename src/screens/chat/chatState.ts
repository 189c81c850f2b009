import type { ChatMessage } from '../../foundation/chatMessage';
import type { DayCount } from '../../messaging/conversation/dayCountsAndPins';
import type { Draft } from '../../messaging/fields';
import type { TrailPoint } from '../location/locationTrail';
import { NO_PERIOD, type Period } from './datePills';

export interface MessageMenu {
  message: ChatMessage;
  /** The labels, in the order shown. */
  options: readonly string[];
  reactable: boolean;
  /** The still picture of a video. */
  previewImage: string | null;
  failed: boolean;
  callback(option: number): void;
}

export interface PickedAsset {
  uri: string;
  fileName?: string | null;
  fileSize?: number | null;
  type?: string | null;
  width?: number;
  height?: number;
  /** Seconds; only videos have one. */
  duration?: number;
}

export interface VideoFacts {
  thumbnail?: string;
  width?: number;
  height?: number;
}

export interface ListingState {
  /** Newest first: they are seen before the phone has stored them. */
  justSent: readonly ChatMessage[];
  /** Another category, period or the pinned messages are on their way. */
  messagesLoading: boolean;
  isLoadingEarlier: boolean;
  isTyping: boolean;
  /** The messages around the one that the user jumped to, instead of the whole list. */
  focusedMessages: readonly ChatMessage[] | null;
  focusedMessageId: string | null;
  showScrollSideButtons: boolean;
}

export interface PeriodState extends Period {
  contactDateIndex: readonly DayCount[];
}

export interface ComposingState extends Draft {
  placeholder: string;
  /** Picked pictures and videos that wait to be sent, and what the list shows of them. */
  sharingAssets: readonly PickedAsset[];
  sharingMessages: readonly ChatMessage[];
  gettingSharedAsset: boolean;
  fullSize: boolean;
  /** How much of the window the keyboard covers. */
  keyboardOverlap: number;
}

export interface Deletion {
  /** The ids of the messages. */
  messages: readonly string[];
  /** The user wrote them all. */
  canDeleteRemote: boolean;
}

export interface MenuState {
  messageMenu: MessageMenu | null;
  emojiPickerVisible: boolean;
  /** The one being edited. */
  message: ChatMessage | null;
  /** What the user is asked about. */
  deletion: Deletion | null;
}

/** What the user is asked about. */
export interface MediaDeletion {
  kind: 'image' | 'video';
  ids: readonly string[];
}

/** Pictures fill the screen: those that one can leaf through, and the first one seen. */
export interface PictureViewing {
  ids: readonly string[];
  startAt: string;
}

/** Tables are keyed by message id. */
export interface BubbleState {
  fullScreenHtml: ChatMessage | null;
  /** Whose map fills the screen, and the way that it has shown. */
  fullScreenLocation: ChatMessage | null;
  fullScreenLocationTrail: readonly TrailPoint[];
  /** Maps that have been in view: they stay drawn. */
  renderedMessageIds: ReadonlySet<string>;
  /** Width by height, as measured. */
  imageAspectRatios: ReadonlyMap<string, number>;
  /** How many columns the user has chosen for the grid of a burst, by its first picture. */
  thumbnailGridSize: ReadonlyMap<string, number>;
  /** Ticked in the grids of bursts, and in the galleries. */
  selectedImages: readonly string[];
  imageGridSelected: readonly string[];
  videoGridSelected: readonly string[];
  pendingDelete: MediaDeletion | null;
  viewer: PictureViewing | null;
  modalVideoUri: string | null;
  videoMetaCache: ReadonlyMap<string, VideoFacts>;
  audioDurations: ReadonlyMap<string, number>;
}

/** The chat screen's own. What its owner hands it, such as the contact and the messages, isn't copied here. */
export interface ChatState extends ListingState, PeriodState, ComposingState, MenuState, BubbleState {}

export const DEFAULT_PLACEHOLDER = 'Type a message...';

const nothing: readonly never[] = [];
const noTable: ReadonlyMap<string, never> = new Map<string, never>();

export const nothingWritten: Draft = { text: '', replyingTo: null };
export const nothingPicked = {
  placeholder: DEFAULT_PLACEHOLDER,
  sharingAssets: nothing,
  sharingMessages: nothing,
};

export const firstChatState: ChatState = {
  justSent: nothing,
  messagesLoading: false,
  isLoadingEarlier: false,
  isTyping: false,
  focusedMessages: null,
  focusedMessageId: null,
  showScrollSideButtons: false,

  ...NO_PERIOD,
  contactDateIndex: nothing,

  ...nothingWritten,
  ...nothingPicked,
  gettingSharedAsset: false,
  fullSize: false,
  keyboardOverlap: 0,

  messageMenu: null,
  emojiPickerVisible: false,
  message: null,
  deletion: null,

  fullScreenHtml: null,
  fullScreenLocation: null,
  fullScreenLocationTrail: nothing,
  renderedMessageIds: new Set(),
  imageAspectRatios: noTable,
  thumbnailGridSize: noTable,
  selectedImages: nothing,
  imageGridSelected: nothing,
  videoGridSelected: nothing,
  pendingDelete: null,
  viewer: null,
  modalVideoUri: null,
  videoMetaCache: noTable,
  audioDurations: noTable,
};
