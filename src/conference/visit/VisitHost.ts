import type { Contact } from '../../contacts/contact';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { PstnRules } from '../../foundation/phoneNumbers';
import type { Outcome } from '../../messaging/storeIncoming';

/** What a visit has the app do. */
export interface VisitHost {
  readonly state: {
    accountId: string;
    defaultDomain: string;
    fileSharingUrl: string;
    messageLimit: number;
  };
  _isCallMuted(callUUID: string): boolean;
  toggleMute(callUUID: string, muted: boolean): void;
  lookupContact(address: string): Contact | null;
  postSystemNotification(text: string): void;
  /** For the call history. */
  saveParticipant(callUUID: string, room: string, address: string): void;
  /** Whether telephones may be called: that takes a number of the user's own. */
  ensurePstnCallerIdCaptured(addresses: readonly string[]): Promise<boolean>;
  _openCallerIdForm(): void;
  getEffectivePstnRules(): PstnRules;
  updateContactOnConferenceInvite(address: string): Promise<void>;
  /** The newest pages, of `messageLimit` messages each. */
  getMessages(room: string, newest: { pages: number }): Promise<ChatMessage[]>;
  /** "known": it is there already, and stays as it is. */
  saveConferenceMessage(room: string, message: ChatMessage): Promise<Outcome>;
  updateConferenceMessage(room: string, message: ChatMessage): Promise<void>;
  deleteConferenceMessage(room: string, message: ChatMessage): Promise<void>;
  sendConferenceMessage(message: ChatMessage, stateChanged: () => void): void;
}
