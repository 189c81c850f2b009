import { isConferenceUri } from '../../foundation/addresses';
import { phone } from '../../platform/phone';
import type { RoomChoice } from './ConferenceModal';
import { homeOperations } from './homeOperations';
import { isPicking } from './homeRules';
import { enteredAddress, getTargetUri, typedAddress } from './homeTargets';

/** Calls and chats with the typed address, or with the contact whose chat is open. */
export const starting = homeOperations({
  /** Enter in the search field. A name is no address, and who is to be picked is not called: the list shows them. */
  handleTargetSelect(): void {
    if (this.props.searchMessages) return;
    phone.keyboard.dismiss();
    if (isPicking(this.props)) return;
    const address = enteredAddress(this.state.targetUri, this.props.defaultConferenceDomain);
    if (address) this._start(address, true);
  },

  handleAudioCall(): void {
    this._callTarget(false);
  },

  handleVideoCall(): void {
    this._callTarget(true);
  },

  _callTarget(video: boolean): void {
    const { defaultConferenceDomain, selectedContact } = this.props;
    const address = selectedContact?.uri ?? typedAddress(this.state.targetUri, defaultConferenceDomain);
    phone.keyboard.dismiss();
    if (address) this._start(address, video);
  },

  _start(address: string, video: boolean): void {
    const { defaultConferenceDomain, defaultDomain, pstnRules, startCall, startConference } = this.props;
    if (isConferenceUri(address, defaultConferenceDomain))
      void startConference(address, { audio: true, video, participants: [] });
    else void startCall(getTargetUri(address, pstnRules, defaultDomain), { audio: true, video });
  },

  /** From the dialog that asks for a room; left without one, it only closes. */
  handleConferenceCall(room: string, options?: RoomChoice): void {
    phone.keyboard.dismiss();
    if (room) void this.props.startConference(room, options);
    this.props.hideConferenceModalFunc();
  },

  handleChat(): void {
    const address = typedAddress(this.state.targetUri, this.props.defaultConferenceDomain);
    phone.keyboard.dismiss();
    if (address) void this.props.createChatContact(address);
  },
});
