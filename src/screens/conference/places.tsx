import { ChatPane } from './ChatPane';
import { Invitations, Moderation, MuteButton, RadioBadge, RemoveButton } from './moderation';
import { RadioButton } from './RadioButton';
import { RecordingConsent } from './RecordingConsent';
import { RoomLink } from './RoomLink';
import type { PersonPlace, Place } from './RoomScreen';

/** The room's chat, over all that the header leaves free, while `visit.view` is "chat". */
export const ChatPlace: Place = ChatPane;
/** The dialog with the room's link, while `opened` is "link". */
export const LinkPlace: Place = RoomLink;
/** Above the list of people: raises the hand, and mutes everybody. */
export const ModerationPlace: Place = Moderation;
/** Beside those: keys the radios. */
export const RadioPlace: Place = RadioButton;
/** Below the list of people: who was invited, each in an `AudioParticipant`. */
export const InvitationsPlace: Place = Invitations;
/** In the row of somebody at a telephone or in the room: mutes them, or shows that they are muted. */
export const MutePlace: PersonPlace = MuteButton;
/** In the corner of the row: sends them away. */
export const RemovePlace: PersonPlace = RemoveButton;
/** On the avatar: what a radio does. */
export const BadgePlace: PersonPlace = RadioBadge;
/** Dialogs of a recording. */
export const RecordingPlace: Place = RecordingConsent;

export { useRecording } from './useRecording';
