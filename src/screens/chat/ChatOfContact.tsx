import { type ReactElement, type Ref, useState } from 'react';
import type { ChatMessage } from '../../foundation/chatMessage';
import { isSameContact } from '../home/homeRules';
import { ChatBox } from './ChatBox';
import type { ChatBoxProps } from './ChatBoxProps';

const nothing: ChatMessage[] = [];

/** Each person's chat is a screen of its own: what was written, picked or opened for one is not there for the next. */
export function ChatOfContact(props: ChatBoxProps & { ref?: Ref<ChatBox> }): ReactElement {
  const { contactMessages, selectedContact: contact } = props;
  const [shown, setShown] = useState({ contact, visit: 0, former: nothing });
  if (contact !== shown.contact) {
    // Every message brings another record of the same contact.
    const isSame = isSameContact(contact, shown.contact);
    setShown(isSame ? { ...shown, contact } : { contact, visit: shown.visit + 1, former: contactMessages });
  }
  // When a chat opens, the messages of the one before it are still handed in.
  const isFormer = contactMessages === shown.former;
  return <ChatBox key={shown.visit} {...props} contactMessages={isFormer ? nothing : contactMessages} />;
}
