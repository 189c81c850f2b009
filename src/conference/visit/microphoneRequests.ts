import type { Belongings } from '../../foundation/belongings';
import type { ConferenceCall } from '../../nuvrartc/types';
import type { RoomVisit } from './RoomVisit';

/** Others may mute the user, and ask them to speak. */
export function obeyMuteRequests(_visit: RoomVisit, _conference: ConferenceCall, _owned: Belongings): void {}
