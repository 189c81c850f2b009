import { escalating } from './escalating';
import { invitations } from './invitations';
import { invitePicker } from './invitePicker';
import { startingRooms } from './startingRooms';

export const conferenceOperations = [escalating, invitations, invitePicker, startingRooms] as const;
