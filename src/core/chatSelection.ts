import type { Contact } from '../contacts/contact';
import { operations } from './operations';

/** Opening and closing the chat with a contact. */
export const chatSelection = operations({
  async createChatContact(_typed: string): Promise<void> {},
  selectContact(_contact: Contact | null): void {},
  /** For an address from outside, such as a notification's sender. */
  selectChatContact(_address: string): void {},
  refreshNavigationItems(): void {},
});
