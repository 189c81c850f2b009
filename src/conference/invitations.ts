import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import type { IdentityLike } from '../nuvrartc/types';

type Media = { audio: boolean; video: boolean };

/** Others want the user in a room. */
export const invitations = operations({
  /** An invitation comes on two roads, and often repeats itself: what was decided once stays decided. */
  incomingConference(
    callUUID: string,
    room: string,
    inviter: string,
    name: string,
    media: Media = { audio: true, video: true },
    origin: 'push' | 'websocket' | 'url' = 'push',
  ): void {
    const keeper = this.callKeeper;
    if (this.unmounted || !keeper || isDecided(this, callUUID)) return;
    timestampedLog('Incoming conference [call] to room', room);
    if (isExpectedIn(this, room)) return keeper.endCall(callUUID);
    if (inviter === this.state.accountId) {
      timestampedLog('Reject conference [call] from myself', callUUID);
      return keeper.rejectCall(callUUID);
    }
    if (this.autoRejectIncomingCall(callUUID, inviter, room)) return console.log('autoRejectIncomingCall');
    const isWanted = this._lastAcceptPress?.callUUID === callUUID; // accepted on the phone's own card
    if (!isWanted && (this._isMuted(room) || this._isSilenced(inviter))) {
      this._silencedCalls.add(callUUID); // nothing tells of its end either
      return timestampedLog('[call]', callUUID, 'does not ring: the user is not to be disturbed');
    }
    keeper.handleConference(callUUID, room, inviter, name, media, origin);
  },

  conferenceInviteFromWebSocket({
    id,
    originator,
    room,
  }: {
    id: string;
    originator: IdentityLike;
    room: string;
  }): void {
    timestampedLog('Conference [call] invite from websocket', id, originator.uri, room);
    if (!this.state.currentCall || !this.isConference())
      this.incomingConference(id, room, originator.uri, originator.displayName, undefined, 'websocket');
  },
});

/** Accepted, refused, withdrawn or over. */
function isDecided({ callKeeper }: Nuvra, callUUID: string): boolean {
  const { _acceptedCalls, _calls, _cancelledCalls, _rejectedCalls, _terminatedCalls } = callKeeper!;
  return [_acceptedCalls, _calls, _cancelledCalls, _rejectedCalls, _terminatedCalls].some((known) =>
    known.has(callUUID),
  );
}

/** The user sits there, or is on the way: two people may well invite each other. */
function isExpectedIn(root: Nuvra, room: string): boolean {
  const { reconnectingCall, targetUri } = root.state;
  return root._isOnWayInto(room) || (reconnectingCall && targetUri.toLowerCase() === room.toLowerCase());
}
