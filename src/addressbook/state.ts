import type { AvatarChoice, AvatarConflictItem } from './avatars/types';

export interface AddressBookState {
  /** The contacts come together with the server's address book for the first time; meanwhile nobody disturbs. */
  contactsSyncing: boolean;
  _setupDndActive: boolean;
  /** The question whose picture of a contact stays. */
  avatarConflict: {
    items: readonly AvatarConflictItem[];
    account: string;
    resolve: (choice: AvatarChoice) => void;
  } | null;
}

export const addressBookStateOfAccount = (): AddressBookState => ({
  contactsSyncing: false,
  _setupDndActive: false,
  avatarConflict: null,
});
