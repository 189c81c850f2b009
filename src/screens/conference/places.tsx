import { ChatPane } from './ChatPane';
import { RecordingConsent } from './RecordingConsent';
import { RoomLink } from './RoomLink';
import type { Place } from './RoomScreen';

/** The room's chat, over all that the header leaves free, while `visit.view` is "chat". */
export const ChatPlace: Place = ChatPane;
/** The dialog with the room's link, while `opened` is "link". */
export const LinkPlace: Place = RoomLink;
/** Dialogs of a recording. */
export const RecordingPlace: Place = RecordingConsent;

export { useRecording } from './useRecording';
