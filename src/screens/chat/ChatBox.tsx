import { Component, type ReactNode } from 'react';
import { addOperations, bindMethods, type None, type Together, type Twice } from '../../foundation/assemble';
import type { ChatBoxProps } from './ChatBoxProps';
import { chatDialogs } from './chatDialogs';
import { chatFacts } from './chatFacts';
import { chatLayout } from './chatLayout';
import { type ChatState, firstChatState } from './chatState';
import { composer } from './composer';
import { type ChatFields, chatFields } from './fields';
import { fileTransfers } from './fileTransfers';
import { messageMenu } from './messageMenu';
import { messageRows } from './messageRows';
import { messageText } from './messageText';
import { sending } from './sending';
import { viewChanges } from './viewChanges';

const groups = [
  chatDialogs,
  chatFacts,
  chatLayout,
  composer,
  fileTransfers,
  messageMenu,
  messageRows,
  messageText,
  sending,
  viewChanges,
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
    this.state = firstChatState(props);
  }

  override componentWillUnmount(): void {
    this.ended = true;
    this.owned.release();
  }

  override render(): ReactNode {
    return this._draw();
  }
}
addOperations(ChatBox, groups);
