import type { ChatMessage } from '../../foundation/chatMessage';
import { LOCATION } from '../../foundation/contentTypes';
import { placeOf } from './placeActions';

export type MenuAction =
  | 'reply'
  | 'acceptMeeting'
  | 'rejectMeeting'
  | 'meetThere'
  | 'pauseShare'
  | 'resumeShare'
  | 'edit'
  | 'showPicture'
  | 'showHtml'
  | 'copy'
  | 'open'
  | 'delete'
  | 'sharePlace'
  | 'shareTrack'
  | 'openTrack'
  | 'resend'
  | 'pin'
  | 'unpin'
  | 'forward'
  | 'share'
  | 'email'
  | 'download'
  | 'cancel';

/** What the menu of a message depends on. */
export interface MenuFacts {
  message: ChatMessage;
  /** Something can be written here, once the search is over. */
  canAnswer: boolean;
  /** In a conference room, messages belong to everybody. */
  isConference: boolean;
  /** Files are listed by their size. */
  isSizeView: boolean;
  isEditable: boolean;
  /** Of the pictures sent in a burst, whose first one this is. */
  burst: { count: number; selected: number } | null;
  /** The peer asks to meet, and still waits for an answer. */
  isMeetingRequest: boolean;
  /** The text has a link to a place, and the user can share the way there. */
  canMeetThere: boolean;
  /** The user's own live location, unless it has ended for good. */
  liveShare: 'active' | 'paused' | null;
  /** Somebody has shared their way, and not only a place. */
  hasTrack: boolean;
}

interface MenuRow {
  action: MenuAction;
  label: string | ((facts: MenuFacts) => string);
  isOffered(facts: MenuFacts): boolean;
}

type Test = (facts: MenuFacts) => boolean;

const isPlace: Test = ({ message }) => message.contentType === LOCATION;
const isFile: Test = ({ message }) => !!message.metadata.filename;
/** What was shared in a room is fetched there. */
const isToFetch: Test = (facts) => isToPassOn(facts) && isFile(facts) && !facts.isConference;
const isOnPhone: Test = ({ message }) => !!message.metadata.local_url;
const isBroken: Test = ({ message }) => !!message.metadata.error;
const isMedia: Test = ({ message }) => !!(message.image || message.video);
const saysNoPlace: Test = (facts) => isPlace(facts) && placeOf(facts.message) === null;
/** What stands there is not what was written. */
const isUnreadable: Test = ({ message }) => message.encrypted === 3;
const isMine: Test = ({ message }) => message.direction === 'outgoing';
export const hasFailed = ({ failed, metadata }: ChatMessage): boolean => !!failed || !!metadata.error;
/** Neither a list of files nor a place is there to be passed on. */
const isToPassOn: Test = (facts) => !facts.isSizeView && !isPlace(facts);

/** "Share", "Share selected (2)" or "Share all (4 images)" */
const forBurst =
  (verb: string) =>
  ({ burst }: MenuFacts): string => {
    if (!burst) return verb;
    return burst.selected > 0 ? `${verb} selected (${burst.selected})` : `${verb} all (${burst.count} images)`;
  };

/** In the order shown. */
const rows: readonly MenuRow[] = [
  {
    action: 'reply',
    label: 'Reply',
    isOffered: (facts) => !facts.isSizeView && !hasFailed(facts.message) && facts.canAnswer,
  },
  { action: 'acceptMeeting', label: 'Accept meeting', isOffered: (facts) => facts.isMeetingRequest },
  { action: 'rejectMeeting', label: 'Reject meeting', isOffered: (facts) => facts.isMeetingRequest },
  { action: 'meetThere', label: 'Meet me there...', isOffered: (facts) => facts.canMeetThere && !isPlace(facts) },
  { action: 'pauseShare', label: 'Pause', isOffered: (facts) => facts.liveShare === 'active' },
  { action: 'resumeShare', label: 'Resume', isOffered: (facts) => facts.liveShare === 'paused' },
  {
    action: 'edit',
    label: (facts) => (isMedia(facts) ? 'Edit caption' : 'Edit'),
    isOffered: (facts) => facts.isEditable && !isPlace(facts) && !facts.isConference && !isUnreadable(facts),
  },
  { action: 'showPicture', label: 'Full screen', isOffered: ({ burst, message }) => !!message.image && !burst },
  { action: 'showHtml', label: 'Full screen', isOffered: ({ message }) => !!message.html },
  { action: 'copy', label: 'Copy', isOffered: (facts) => !isBroken(facts) && !isOnPhone(facts) && !saysNoPlace(facts) },
  { action: 'open', label: 'Open', isOffered: (facts) => !isBroken(facts) && isOnPhone(facts) && !facts.burst },
  { action: 'delete', label: forBurst('Delete'), isOffered: () => true },
  {
    action: 'sharePlace',
    label: 'Share location point',
    isOffered: (facts) => isPlace(facts) && !saysNoPlace(facts),
  },
  { action: 'shareTrack', label: 'Share location track', isOffered: (facts) => facts.hasTrack },
  { action: 'openTrack', label: 'Open track in Maps', isOffered: (facts) => facts.hasTrack },
  {
    action: 'resend',
    label: 'Resend',
    isOffered: (facts) => isMine(facts) && !facts.isConference && isToPassOn(facts) && !isUnreadable(facts),
  },
  { action: 'unpin', label: 'Unpin', isOffered: ({ message }) => !!message.pinned },
  {
    action: 'pin',
    label: 'Pin',
    isOffered: (facts) => !facts.message.pinned && !facts.isConference && !isBroken(facts),
  },
  {
    action: 'forward',
    label: forBurst('Forward'),
    isOffered: (facts) => !isBroken(facts) && isToPassOn(facts) && !isUnreadable(facts),
  },
  { action: 'share', label: forBurst('Share'), isOffered: (facts) => !isBroken(facts) && isToPassOn(facts) },
  { action: 'email', label: 'Email', isOffered: (facts) => isToPassOn(facts) && !isFile(facts) },
  {
    action: 'download',
    label: 'Download',
    isOffered: (facts) => isToFetch(facts) && !isOnPhone(facts),
  },
  {
    action: 'download',
    label: 'Download again',
    isOffered: (facts) => isToFetch(facts) && isOnPhone(facts) && !isMine(facts),
  },
  { action: 'cancel', label: 'Cancel', isOffered: () => true },
];

export interface MenuChoice {
  action: MenuAction;
  label: string;
}

export const menuChoices = (facts: MenuFacts): MenuChoice[] =>
  rows
    .filter(({ isOffered }) => isOffered(facts))
    .map(({ action, label }) => ({ action, label: typeof label === 'string' ? label : label(facts) }));
