import { isAnonymous } from '../../foundation/addresses';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { MessageNotes } from '../../messaging/metadataLookups';
import { isReadOnly } from './chatModes';
import { chatOperations } from './chatOperations';
import { selectedId } from './datePills';
import { type Bursts, noBursts } from './pictureBursts';

const nothing: readonly ChatMessage[] = [];

/** What follows from the properties and the state. */
export const chatFacts = chatOperations({
  /** Files are listed by their size. */
  get hideItem(): boolean {
    return this.props.orderBy === 'size';
  },

  get isAnonymous(): boolean {
    return isAnonymous(this.props.selectedContact?.uri);
  },

  /** A blocked contact is not read, and neither is a chat while people are picked. */
  get showChat(): boolean {
    const { inviteContacts, selectedContact } = this.props;
    return selectedContact !== null && !inviteContacts && !selectedContact.tags.includes('blocked');
  },

  /** The loaded conversation, newest first. Empty while another part of it is on its way. */
  get renderMessages(): readonly ChatMessage[] {
    const { justSent, messagesLoading } = this.state;
    return messagesLoading
      ? nothing
      : this._conversation(this.props.contactMessages, justSent, this.props.locationData);
  },

  /** What the filters, the search and the order leave of it. */
  get filteredMessages(): readonly ChatMessage[] {
    const { messagesCategoryFilter, orderBy, pinned, searchString, sortOrder } = this.props;
    const period = selectedId(this.state);
    const wanted = this._wanted(messagesCategoryFilter, orderBy, sortOrder, searchString, period, pinned);
    return this._wantedMessages(this.renderMessages, this.mediaLabels, wanted);
  },

  /** By message id: its caption, how far it is turned, and the message that it answers. */
  get mediaLabels(): ReadonlyMap<string, string> {
    return this._notes(this.props.messagesMetadataById, this.props.messagesMetadataByOriginalId).label;
  },

  get mediaRotations(): ReadonlyMap<string, number> {
    return this._notes(this.props.messagesMetadataById, this.props.messagesMetadataByOriginalId).rotation;
  },

  /** Of the pictures that are listed, or wait to be sent. */
  get bursts(): Bursts {
    const { messagesCategoryFilter } = this.props;
    const { sharingMessages } = this.state;
    if (messagesCategoryFilter !== null || this.hideItem) return noBursts;
    return sharingMessages.length > 0
      ? this._burstsOf(sharingMessages, this.mediaLabels, this._listedById(sharingMessages))
      : this._burstsOf(this.renderMessages, this.mediaLabels, this._listedById(this.filteredMessages));
  },

  /** How far a picture is turned, in quarters of a circle, whatever its sender says. */
  _rotationOf({ _id, metadata, rotation }: ChatMessage): number {
    const told = this.getMetadataByActionForMessage(_id, 'rotation')?.value;
    const degrees = Number(told ?? metadata.rotation ?? rotation) || 0;
    return (((Math.round(degrees / 90) * 90) % 360) + 360) % 360;
  },

  get replyMessages(): ReadonlyMap<string, string> {
    return this._notes(this.props.messagesMetadataById, this.props.messagesMetadataByOriginalId).reply;
  },

  /** Whose messages these are, also while the address is only typed. */
  _peerAddress(): string {
    return this.props.selectedContact?.uri ?? this.props.targetUri;
  },

  _chatIsReadOnly(): boolean {
    return isReadOnly(this.props);
  },

  isMessageEditable(message: ChatMessage): boolean {
    return !message.failed && !this.hideItem;
  },

  /** A caption, a rotation or the id of the answered message. */
  getMetadataByActionForMessage<Action extends keyof MessageNotes>(
    id: string,
    action: Action,
  ): { action: Action; value: NonNullable<unknown> } | null {
    const { messagesMetadataById, messagesMetadataByOriginalId } = this.props;
    const value = (messagesMetadataById.get(id) ?? messagesMetadataByOriginalId.get(id))?.[action];
    return value === undefined || value === null ? null : { action, value };
  },
});
