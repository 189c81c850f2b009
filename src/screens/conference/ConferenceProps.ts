import type { RoomVisit } from '../../conference/visit/RoomVisit';
import type { ConferenceCall } from '../../nuvrartc/types';
import type { ConferenceProps } from './route';

/** What the screen of a running conference draws, and what it has the app do. */
export interface ConferenceBoxProps extends Omit<ConferenceProps, 'visit'> {
  call: ConferenceCall;
  visit: RoomVisit;
  hangup(): void;
}
