import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import { readCards } from './phoneBookCards';
import type { PhoneBookEntry } from './state';

/** The phone's own book of people: read when the user first needs it, and never written. */
export const phoneBook = operations({
  async loadPhoneAddressBook(): Promise<void> {
    try {
      if ((await phone.phoneBook.permission()) !== 'authorized') {
        if (phone.device.os !== 'android') await phone.phoneBook.requestPermission();
        else if (!this._phoneBookAskedFor) await this.requestContactsPermission();
      }
      const abPermissionDenied = (await phone.phoneBook.permission()) !== 'authorized';
      this.setState({ abPermissionDenied });
      if (!abPermissionDenied && !this.state.addresBookLoaded) await this.getABContacts();
    } catch (error) {
      timestampedLog('[ab] the phone book is out of reach:', error);
    }
  },

  /** On Android; once in a run of the app, however often the user looks for somebody. */
  async requestContactsPermission(): Promise<void> {
    const answer = await phone.permissions.request('contacts', {
      title: 'Nuvra contacts',
      message: 'Nuvra will ask for permission to read your contacts',
      buttonPositive: 'Next',
    });
    this._phoneBookAskedFor = true;
    if (answer !== 'granted') this.setState({ abPermissionDenied: true });
  },

  /** Rejects when the phone book can't be read. */
  async getABContacts(): Promise<void> {
    const lists = readCards(await phone.phoneBook.all(), this._phoneNumberVariants);
    timestampedLog('[ab] entries of the phone book:', lists.contacts.length);
    this._abPhonebookRead = true;
    this.app.nuvra.setState({ ...lists, addresBookLoaded: true }); // every account's
  },

  async refreshAddressBook(): Promise<void> {
    try {
      await this.getABContacts();
    } catch (error) {
      return timestampedLog('[ab] refresh failed:', (error as Error).message);
    }
    this._abApplyPhotosToContacts();
  },

  /** One entry for an address and its longer forms: the first that was found. */
  lookupABContacts(term: string): PhoneBookEntry[] {
    const beginnings = new Set<string>();
    return this.state.contacts.filter((entry) => {
      if (!this.matchContact(entry, term)) return false;
      const address = entry.uri.toLowerCase();
      if (beginnings.has(address)) return false;
      for (let end = 1; end <= address.length; end += 1) beginnings.add(address.slice(0, end));
      return true;
    });
  },
});
