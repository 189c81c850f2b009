import type { PersonPlace, Place, RoomScreen } from './RoomScreen';

/** The room's chat, over all that the header leaves free, while `visit.view` is "chat". */
export const ChatPlace: Place = () => null;
/** The dialog with the room's link, while `opened` is "link". */
export const LinkPlace: Place = () => null;
/** Above the list of people: raises the hand, and mutes everybody. */
export const ModerationPlace: Place = () => null;
/** Beside those: keys the radios. */
export const RadioPlace: Place = () => null;
/** Below the list of people: who was invited, each in an `AudioParticipant`. */
export const InvitationsPlace: Place = () => null;
/** In the row of somebody at a telephone or in the room: mutes them, or shows that they are muted. */
export const MutePlace: PersonPlace = () => null;
/** In the corner of the row: sends them away. */
export const RemovePlace: PersonPlace = () => null;
/** On the avatar: what a radio does. */
export const BadgePlace: PersonPlace = () => null;
/** Dialogs of a recording. */
export const RecordingPlace: Place = () => null;

/** Null where nothing can be recorded. */
export const useRecording = (_screen: RoomScreen): { isRunning: boolean; toggle(): void } | null => null;
