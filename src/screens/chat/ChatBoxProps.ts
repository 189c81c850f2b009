import type { ChatMessage } from '../../foundation/chatMessage';
import type { chatProperties } from './route';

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

/** All that the chat screen knows and can do. */
export interface ChatBoxProps extends ReturnType<typeof chatProperties>, ListingProps, RecorderProps {}
