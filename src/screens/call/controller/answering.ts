import { timestampedLog } from '../../../foundation/log';
import { controllerOperations } from './controllerOperations';

/** The user has accepted the call already: it is answered as soon as there is a microphone for it. */
export const answering = controllerOperations({
  /** The media is open. */
  mediaPlaying(stream?: MediaStream): void {
    const media = stream ?? this.props.localMedia;
    if (media && this.call?.direction === 'incoming') this.answerCall(media);
  },

  answerCall(localStream: MediaStream): void {
    const { call } = this;
    if (call?.state !== 'incoming' || call._nuvraAnswerSent) return;
    const { connection, iceServers } = this.props;
    const note = (...step: unknown[]): void => timestampedLog(`[call] [ui] call_id=${call.id}`, ...step);
    call._nuvraAnswerSent = true;
    note('13 nuvrartc_answer_send connection.state=', connection?.state);
    try {
      call.answer({ pcConfig: { iceServers }, localStream, headers: this._buildOutgoingHeaders('200 OK') });
      note('14 nuvrartc_answer_returned');
    } catch (error) {
      note('the answer failed:', error);
      call._nuvraAnswerSent = false;
      this.hangupCall('answer_failed');
    }
  },
});
