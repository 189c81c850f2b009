import type { TwoPersonCall } from '../../../calls/ofTwo/TwoPersonCall';
import type { PhoneBookEntry } from '../../../contacts/state';
import type { CallSurroundings } from '../CallScreenProps';
import type { HangupReason } from '../../../calls/hangupReasons';

export interface CallProps extends CallSurroundings {
  /** Null as long as an accepted call is only announced. */
  callOfTwo: TwoPersonCall | null;
  /** Who is announced: address and name. */
  targetUri: string;
  callerName: string | null;
  phoneBook: readonly PhoneBookEntry[];
  localMedia: MediaStream | null;
  /** A lost call is placed again. */
  reconnectingCall: boolean;
  terminatedReason: string | null;
  hangupCall(reason: HangupReason): void;
}
