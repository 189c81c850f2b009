import { Emitter } from './Emitter';
import type { AddressBookEvents, AddressBook as AddressBookType, Done } from './types';

/** Idle: the server keeps no address book yet. */
export class AddressBook extends Emitter<AddressBookEvents> implements AddressBookType {
  readonly contacts: AddressBookType['contacts'] = [];
  readonly groups: AddressBookType['groups'] = [];

  deleteContact(_id: string, done: Done): void {
    done(new Error('The server keeps no address book'));
  }

  deleteGroup(_id: string, done: Done): void {
    done(new Error('The server keeps no address book'));
  }
}
