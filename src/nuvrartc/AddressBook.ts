import { Emitter } from './Emitter';
import type { AddressBookEvents, AddressBook as AddressBookType } from './types';

/** Idle: the server keeps no address book yet. */
export class AddressBook extends Emitter<AddressBookEvents> implements AddressBookType {
  readonly contacts: AddressBookType['contacts'] = [];
  readonly groups: AddressBookType['groups'] = [];
}
