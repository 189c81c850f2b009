import { escalating } from './escalating';
import { invitations } from './invitations';
import { invitePicker } from './invitePicker';
import { roomParties } from './roomParties';
import { startingRooms } from './startingRooms';

export const conferenceOperations = [escalating, invitations, invitePicker, roomParties, startingRooms] as const;
