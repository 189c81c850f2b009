import { isAnonymous } from '../../foundation/addresses';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { MessageNotes } from '../../messaging/metadataLookups';
import { isReadOnly, isTelephone } from './chatModes';
import { chatOperations } from './chatOperations';
import { selectedId } from './datePills';

/** What follows from the properties and the state. */
export const chatFacts = chatOperations({
  /** Files are listed by their size. */
  get hideItem(): boolean {
    return this.props.orderBy === 'size';
  },

  get isAnonymous(): boolean {
    return isAnonymous(this.state.selectedContact?.uri);
  },

  /** Otherwise a gallery, a picture or nothing takes the list's place. */
  get showChat(): boolean {
    const { expandedImage, messagesCategoryFilter, selectedContact } = this.state;
    if (expandedImage || this.props.inviteContacts || selectedContact?.tags.includes('blocked')) return false;
    return (
      messagesCategoryFilter !== 'image' && messagesCategoryFilter !== 'video' && this.props.selectedContact !== null
    );
  },

  /** What the filters, the search and the order leave of the loaded messages. */
  get filteredMessages(): readonly ChatMessage[] {
    const { orderBy, searchString, sortOrder } = this.props;
    const { messagesCategoryFilter, renderMessages } = this.state;
    const period = selectedId(this.state);
    const { mediaLabels } = this;
    return this._filter(renderMessages, mediaLabels, messagesCategoryFilter, orderBy, sortOrder, searchString, period);
  },

  /** By message id: its caption, how far it is turned, and the message that it answers. */
  get mediaLabels(): ReadonlyMap<string, string> {
    return this._notes(this.props.messagesMetadataById, this.props.messagesMetadataByOriginalId).label;
  },

  get mediaRotations(): ReadonlyMap<string, number> {
    return this._notes(this.props.messagesMetadataById, this.props.messagesMetadataByOriginalId).rotation;
  },

  get replyMessages(): ReadonlyMap<string, string> {
    return this._notes(this.props.messagesMetadataById, this.props.messagesMetadataByOriginalId).reply;
  },

  /** Whose messages these are, also while the address is only typed. */
  _peerAddress(): string {
    return this.props.selectedContact?.uri ?? this.props.targetUri;
  },

  _chatIsReadOnly(): boolean {
    return isReadOnly(this.props, this.state.selectedContact);
  },

  _selectedContactIsTel(): boolean {
    return isTelephone(this.state.selectedContact?.uri ?? '');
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
