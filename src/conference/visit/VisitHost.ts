import type { Contact } from '../../contacts/contact';
import type { ChatMessage } from '../../foundation/chatMessage';

/** What a visit has the app do. */
export interface VisitHost {
  readonly state: { accountId: string; muted: boolean };
  toggleMute(callUUID: string, muted: boolean): void;
  lookupContact(address: string): Contact | null;
  /** For the call history. */
  saveParticipant(callUUID: string, room: string, address: string): void;
  getMessages(room: string): Promise<ChatMessage[]>;
  saveConferenceMessage(room: string, message: ChatMessage): Promise<void>;
  updateConferenceMessage(room: string, message: ChatMessage): Promise<void>;
  deleteConferenceMessage(room: string, message: ChatMessage): Promise<void>;
  sendConferenceMessage(message: ChatMessage): void;
}
