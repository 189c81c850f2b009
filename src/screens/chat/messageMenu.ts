import { isConferenceUri } from '../../foundation/addresses';
import type { ChatMessage } from '../../foundation/chatMessage';
import { LOCATION } from '../../foundation/contentTypes';
import { extractLocationLink } from '../../foundation/mapLinks';
import { phone } from '../../platform/phone';
import { hasTrack } from '../location/locationTrail';
import { canWrite } from './chatModes';
import { chatOperations } from './chatOperations';
import { menuActions } from './menuActions';
import { hasFailed, type MenuFacts, menuChoices } from './menuChoices';
import { isLiveShare, meetingRequestIn, shareIdOf } from './placeActions';
import { stillOf } from './videoStills';

export const messageMenu = chatOperations({
  /** What nobody could open yet says nothing, and has no menu. */
  onLongMessagePress(message: ChatMessage): void {
    phone.keyboard.dismiss();
    const { filename, preview } = message.metadata;
    if (preview || (!message.text && !message.html && !filename)) return;
    const choices = menuChoices(this._menuFacts(message));
    const labels = choices.map(({ label }) => label);
    this.openMessageMenu(message, labels, (option) => void menuActions[choices[option]!.action](this, message));
  },

  openMessageMenu(message: ChatMessage, options: readonly string[], callback: (option: number) => void): void {
    const failed = hasFailed(message);
    const reactable = message.contentType !== LOCATION && !this._chatIsReadOnly() && !failed;
    const previewImage = stillOf(message, this.state.videoMetaCache);
    this.setState({ messageMenu: { message, options, callback, reactable, previewImage, failed } });
  },

  _menuFacts(message: ChatMessage): MenuFacts {
    const { canSend, isMeetingRequestAcceptable, locationData } = this.props;
    const request = meetingRequestIn(message, this._peerAddress());
    const burst = this.bursts.imageGroups.get(message._id);
    return {
      message,
      canAnswer: canWrite(this.props),
      isConference: isConferenceUri(this._peerAddress()),
      isSizeView: this.hideItem,
      isEditable: this.isMessageEditable(message),
      burst: burst ? { count: burst.length, selected: this._tickedIn(burst).length } : null,
      isMeetingRequest: !!request && isMeetingRequestAcceptable(request.requestId, request.expiresAt),
      canMeetThere: canSend() && extractLocationLink(message.text) !== null,
      liveShare: this._liveShareOf(message),
      hasTrack: message.contentType === LOCATION && hasTrack(locationData[message._id]),
    };
  },

  _liveShareOf(message: ChatMessage): MenuFacts['liveShare'] {
    if (!isLiveShare(message, Date.now())) return null;
    const state = this.props.getLocationShareState(this._peerAddress(), shareIdOf(message), message.metadata);
    return state === 'stopped' ? null : state;
  },

  /** The message itself; of a burst of pictures the selected ones, else all. */
  _chosenOf({ _id }: ChatMessage): readonly string[] {
    const burst = this.bursts.imageGroups.get(_id);
    if (!burst) return [_id];
    const ticked = this._tickedIn(burst);
    return ticked.length > 0 ? ticked : burst;
  },

  /** Others may be ticked far up in the chat. */
  _tickedIn(burst: readonly string[]): readonly string[] {
    return burst.filter((id) => this.state.selectedImages.includes(id));
  },

  /** As they were sent: the conversation begins with its newest. */
  _inOrder(ids: readonly string[]): ChatMessage[] {
    return this.renderMessages.filter(({ _id }) => ids.includes(_id)).toReversed();
  },

  _forward(message: ChatMessage): void {
    const isBurst = this.bursts.imageGroups.has(message._id);
    const chosen = isBurst ? this._inOrder(this._chosenOf(message)) : [message];
    this.props.forwardMessagesFunc(chosen, this._peerAddress());
  },

  /** From the other side, the user can only take back his own. */
  _askToDelete(message: ChatMessage): void {
    const messages = this._chosenOf(message);
    const isMine = (id: string): boolean =>
      this.renderMessages.some(({ _id, direction }) => _id === id && direction === 'outgoing');
    const canDeleteRemote = !isConferenceUri(this._peerAddress()) && messages.every(isMine);
    this.setState({ deletion: { messages, canDeleteRemote } });
  },
});
