import type { AvatarIdentity } from '../../../addressbook/avatarStore';
import type { ThemePalette } from '../../../core/ui/darkMode';
import type { ChatMessage } from '../../../foundation/chatMessage';
import type { RemoteShareMirror } from '../../../location/state';
import type { TransferProgress } from '../../../transfer/state';
import type { ChatBoxProps, OrderBy } from '../ChatBoxProps';
import type { VideoFacts } from '../chatState';
import type { MessageRow } from '../kit/MessageList';

export interface MediaSettings {
  /** Width by height, as measured on this phone. */
  ratios: ReadonlyMap<string, number>;
  /** Degrees. */
  rotations: ReadonlyMap<string, number>;
  stills: ReadonlyMap<string, VideoFacts>;
  /** Of the grids of bursts. */
  columns: ReadonlyMap<string, number>;
  selected: readonly string[];
}

export const mediaSettings = (
  ratios: MediaSettings['ratios'],
  rotations: MediaSettings['rotations'],
  stills: MediaSettings['stills'],
  columns: MediaSettings['columns'],
  selected: MediaSettings['selected'],
): MediaSettings => ({ ratios, rotations, stills, columns, selected });

/** What rows are drawn from besides their messages. Tables are keyed by message id. */
export interface RowSettings {
  palette: ThemePalette;
  /** Of the screen: bubbles are as wide however the phone is held, but not when it is unfolded. */
  shortSide: number;
  orderBy: OrderBy;
  /** Above the first message of a day: its name, the way to the rest of it, or nothing. */
  dayLines: 'names' | 'jumps' | 'none';
  /** As `toDateString` writes it: a day is called yesterday only for one day. */
  today: string;
  /** Who has heard how much of a voice message. */
  peer: AvatarIdentity | null;
  /** There, nothing is sealed, and messages name their writers. */
  isRoom: boolean;
  /** A swipe answers a message. */
  canReply: boolean;
  /** The one that is being answered: all others step back. */
  replyTargetId: string | null;
  /** The one that was jumped to. */
  focusedMessageId: string | null;
  fullSize: boolean;
  messagesById: ReadonlyMap<string, ChatMessage>;
  /** Answered messages that are not listed. */
  quotedById: ReadonlyMap<string, ChatMessage>;
  /** The message that each one answers. */
  replyMessages: ReadonlyMap<string, string>;
  mediaLabels: ReadonlyMap<string, string>;
  imageGroups: ReadonlyMap<string, readonly string[]>;
  /** What is known of pictures and videos. */
  media?: MediaSettings;
  audioDurations: ReadonlyMap<string, number>;
  transferProgress: Record<string, TransferProgress>;
  locationData: ChatBoxProps['locationData'];
  localOwnerCoordsByMid: ChatBoxProps['localOwnerCoordsByMid'];
  /** What another device of the user shares with the contact, and all that runs. */
  mirrorRole: RemoteShareMirror['role'] | null;
  shareRows: ChatBoxProps['shareRows'];
  /** On the pins of maps. */
  names: string;
  /** Of these messages the map is there. */
  hasBeenSeen: ReadonlySet<string>;
}

export type ChatRow = MessageRow & RowSettings;
