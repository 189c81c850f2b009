import { operations } from '../core/operations';
import { isAnonymous } from '../foundation/addresses';
import { phone } from '../platform/phone';
import { asIn } from '../calls/callKinds';
import { invitedAddress } from './visit/invitedAddress';

export const escalating = operations({
  /** The call of two goes on in a room, with these people. The user is heard and seen there as in the call. */
  escalateToConference(typed: string[]): void {
    this.exitContactSelectMode();
    const { activeCall: call } = this;
    if (!call || isAnonymous(call.remoteIdentity.uri)) return console.log('Nobody to go on with in a conference');
    const dialling = { rules: this.getEffectivePstnRules(), defaultDomain: this.state.defaultDomain };
    const invited = typed.map((one) => invitedAddress(one, dialling)).filter(Boolean);
    const participants = [...new Set([...invited, call.remoteIdentity.uri])];
    const { cameraOff, muted } = asIn(call);
    const video = !cameraOff;
    this.outgoingMedia = { audio: true, video, muted };
    this.participantsToInvite = participants;
    console.log('Escalate', video ? 'video' : 'audio', 'call', call.id, 'to conference with', participants);
    this.hangupCall(call.id, 'escalate_to_conference'); // on the way home the room is opened
  },

  showConferenceModal(): void {
    phone.keyboard.dismiss();
    this.setState({ showConferenceModal: true });
  },

  hideConferenceModal(): void {
    this.setState({ showConferenceModal: false, remoteConferenceRoom: null, remoteConferenceDomain: null });
  },
});
