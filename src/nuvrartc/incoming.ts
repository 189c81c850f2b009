import { Identity } from './Identity';
import { Message } from './Message';
import type { JournalEntry } from './types';
import type { WireJournalEntry, WireMessage, WirePerson } from './wire';

export function identityOf(person: WirePerson): Identity {
  return new Identity(person.uri, person.display_name);
}

export function messageOf(message: WireMessage): Message {
  return new Message({ ...message, account: message.receiver }, identityOf(message.sender), message.state ?? null);
}

export function journalEntryOf(entry: WireJournalEntry): JournalEntry {
  const message = messageOf(entry);
  return {
    id: message.id,
    contentType: message.contentType,
    content: message.content,
    sender: message.sender,
    receiver: message.receiver,
    timestamp: message.timestamp,
    time: entry.time,
    state: message.state,
    dispositionNotification: message.dispositionNotification,
    metadata: message.metadata,
    metadataString: message.metadataString,
  };
}
