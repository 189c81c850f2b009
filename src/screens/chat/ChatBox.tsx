import { Component, type ReactNode } from 'react';
import { addOperations, bindMethods, type None, type Together, type Twice } from '../../foundation/assemble';
import type { ChatBoxProps } from './ChatBoxProps';
import { attaching } from './attaching';
import { audioMessages } from './audio/audioMessages';
import { chatDialogs } from './chatDialogs';
import { chatFacts } from './chatFacts';
import { chatLayout } from './chatLayout';
import { type ChatState, firstChatState } from './chatState';
import { composer } from './composer';
import { drafts } from './drafts';
import { type ChatFields, chatFields } from './fields';
import { fileTransfers } from './fileTransfers';
import { focusMode } from './focusMode';
import { fullScreenViewers } from './fullScreenViewers';
import { lifecycle } from './lifecycle';
import { locationBubbles } from './locationBubbles';
import { mediaBubbles } from './mediaBubbles';
import { mediaGalleries } from './mediaGalleries';
import { messageMenu } from './messageMenu';
import { messageRows } from './messageRows';
import { messageTaps } from './messageTaps';
import { messageText } from './messageText';
import { periods } from './periods';
import { pictureRatios } from './pictureRatios';
import { propertySync } from './propertySync';
import { scrolling } from './scrolling';
import { sending } from './sending';
import { sharingOut } from './sharingOut';
import { videoStills } from './videoStills';
import { viewChanges } from './viewChanges';
import { viewport } from './viewport';

const groups = [
  attaching,
  audioMessages,
  chatDialogs,
  chatFacts,
  chatLayout,
  composer,
  drafts,
  fileTransfers,
  focusMode,
  fullScreenViewers,
  lifecycle,
  locationBubbles,
  mediaBubbles,
  mediaGalleries,
  messageMenu,
  messageRows,
  messageTaps,
  messageText,
  periods,
  pictureRatios,
  propertySync,
  scrolling,
  sending,
  sharingOut,
  videoStills,
  viewChanges,
  viewport,
] as const;
export type DefinedTwice = None<Twice<typeof groups>>;

export interface ChatBox extends Together<typeof groups>, ChatFields {}

/** The open conversation. It owns what is seen; messages and contacts are the root's, and change through its operations. */
export class ChatBox extends Component<ChatBoxProps, ChatState> {
  override state: ChatState;

  constructor(props: ChatBoxProps) {
    super(props);
    Object.assign(this, chatFields());
    bindMethods(this, Component);
    this.state = { ...firstChatState, ...this._draft };
  }

  override componentDidMount(): void {
    this._begin();
    void this._followDateIndex();
  }

  override componentDidUpdate(before: ChatBoxProps): void {
    if (before !== this.props) this._syncStateFromProps(before);
    void this._followDateIndex();
    this._reportFilter();
  }

  override componentWillUnmount(): void {
    this._end();
  }

  override render(): ReactNode {
    return this._draw();
  }
}
addOperations(ChatBox, groups);
