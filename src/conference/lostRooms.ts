import { isConferenceCall } from '../calls/callKinds';
import { operations } from '../core/operations';
import { isCallRoute } from '../core/routes';
import { userPart } from '../foundation/addressParts';
import { timestampedLog } from '../foundation/log';

export const lostRooms = operations({
  /**
   * The connection to the server was lost. When the server has gone with it, the room's media still look alive for a while,
   * and are silent for good: then the user enters the room again. Without such a loss that would help nobody.
   */
  _watchLostRoom(): void {
    const { currentCall: conference } = this.state;
    const media = conference && isConferenceCall(conference) ? conference._pc : null;
    if (!conference || !media) return;
    const changed = (): void => {
      if (media.connectionState !== 'failed') return;
      media.removeEventListener('connectionstatechange', changed);
      if (this.state.currentCall !== conference) return;
      timestampedLog('[call]', conference.id, 'the room has gone with the server, and is entered again');
      this.hangupCall(conference.id, 'outgoing_connection_failed');
    };
    media.addEventListener('connectionstatechange', changed);
    this._session.add(() => media.removeEventListener('connectionstatechange', changed));
  },

  /** That holds, though the phone was about to go back in. */
  _removedFromLostRoom({ id }: { id: string }): void {
    const lost = this._lostVisit;
    if (!this.state.reconnectingCall || lost?.conference.id !== id) return;
    this._lostVisit = null;
    this._giveUpStart('others have removed the user from the room');
    if (isCallRoute(this.currentRoute)) this.changeRoute('/ready', 'remote_hangup_call');
    this._tellRemoval(lost.room);
  },

  _tellRemoval(room: string): void {
    this.postSystemNotification('Disconnected', { body: `by somebody in the room ${userPart(room)}` });
  },
});
