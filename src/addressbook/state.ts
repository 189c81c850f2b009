export interface AddressBookState {
  /** The contacts come together with the server's address book for the first time; meanwhile nobody disturbs. */
  contactsSyncing: boolean;
  _setupDndActive: boolean;
}

export const addressBookStateOfAccount = (): AddressBookState => ({ contactsSyncing: false, _setupDndActive: false });
