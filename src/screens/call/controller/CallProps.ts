import type { TwoPersonCall } from '../../../calls/ofTwo/TwoPersonCall';
import type { PhoneBookEntry } from '../../../contacts/state';
import type { CallSurroundings } from '../CallScreenProps';

export interface CallProps extends CallSurroundings {
  /** Null as long as an accepted call is only announced. */
  callOfTwo: TwoPersonCall | null;
  /** Whom the user has dialled, or who is announced. */
  targetUri: string;
  /** Who calls, as long as their call is only announced. */
  callerName: string | null;
  localMedia: MediaStream | null;
  ABContacts: readonly PhoneBookEntry[];
  /** A lost call is placed again. */
  reconnectingCall: boolean;
  terminatedReason: string | null;
  outgoingMediaIsVideo: boolean;
  hangupCall(callUUID: string | null, reason: string): void;
}
