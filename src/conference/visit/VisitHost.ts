import type { PstnRules } from '../../accounts/serverConfiguration';
import type { Contact } from '../../contacts/contact';
import type { ChatMessage } from '../../foundation/chatMessage';

/** What a visit has the app do. */
export interface VisitHost {
  readonly state: { accountId: string; muted: boolean; defaultDomain: string; fileSharingUrl: string };
  getEffectivePstnRules(): PstnRules;
  /** False when the user does not want to be seen with a number, or has none. */
  ensurePstnCallerIdCaptured(targets: readonly string[]): Promise<boolean>;
  updateContactOnConferenceInvite(address: string): Promise<void>;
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
