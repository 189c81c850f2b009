import { escalating } from './escalating';
import { invitations } from './invitations';
import { invitePicker } from './invitePicker';
import { lostRooms } from './lostRooms';
import { roomParties } from './roomParties';
import { roomRows } from './roomRows';
import { startingRooms } from './startingRooms';

export const conferenceOperations = [
  escalating,
  invitations,
  invitePicker,
  lostRooms,
  roomParties,
  roomRows,
  startingRooms,
] as const;
