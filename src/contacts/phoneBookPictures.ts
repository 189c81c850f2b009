import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import type { Contact } from './contact';
import { withChanges } from './contactLists';
import { isSameAddress } from './conversationRows';
import { isPictureUsable, lookupKey, storablePicture } from './pictureLocations';

/** What contacts borrow from the phone book: a picture, an e-mail address, a proper name. */
export const phoneBookPictures = operations({
  _abApplyPhotosToContacts(): void {
    const { avatarEmails, avatarNames, avatarPhotos } = this.state;
    if (avatarEmails.size + avatarNames.size + avatarPhotos.size === 0) return;
    const lent = new Map<string, Partial<Contact>>();
    for (const contact of this.state.allContacts) {
      const loan = phoneBookLoan(this, contact);
      if (Object.keys(loan).length > 0) lent.set(contact.id, loan);
    }
    if (lent.size > 0) {
      timestampedLog('[ab] contacts that the phone book completes:', lent.size);
      this.setState(({ allContacts }) => ({ allContacts: withChanges(allContacts, lent) }));
    }
    this._avatarPhonebookChanged();
    for (const contact of this.state.allContacts) {
      const loan = lent.get(contact.id);
      if (loan?.name) void this.saveNuvraContact(contact.uri, { ...contact, ...loan }, 'address-book-name');
    }
  },

  _abPhotoForContact(address: string, name: string): string | null {
    const keys = [...phoneBookKeys(this, address), lookupKey(name)];
    const photos = keys.map((key) => this.state.avatarPhotos.get(key));
    return photos.find((photo) => this._abPhotoUsable(photo)) ?? null;
  },

  _abNameForContact(address: string): string | null {
    const names = phoneBookKeys(this, address).map((key) => this.state.avatarNames.get(key));
    return names.find(Boolean) ?? null;
  },

  _abPhotoUsable(photo: string | null | undefined): boolean {
    return isPictureUsable(photo, this._abCachesPrefix());
  },

  _abPersistablePhoto(photo: string | null | undefined): string {
    return storablePicture(photo, this._abCachesPrefix());
  },

  _abCachesPrefix(): string | null {
    return phone.device.os === 'ios' ? phone.files.caches : null;
  },
});

/** Under which the phone book is asked by name: anybody can call themselves like one of its cards. */
export function nameByUser(root: Nuvra, { localProperties, name, uri }: Contact): string {
  const isOwn = isSameAddress(uri, root.state.accountId) && !root._abNameIsEcho(name, uri);
  return localProperties?.named || isOwn ? name : '';
}

/** What the user has typed stays; and their own name is told to others, who may not know what the phone book says. */
export const mayBeNamed = (root: Nuvra, { localProperties, name, uri }: Contact): boolean =>
  !localProperties?.named && !isSameAddress(uri, root.state.accountId) && root._abNameIsEcho(name, uri);

/** A user name is no number, and no name either: others choose it. */
const phoneBookKeys = (root: Nuvra, address: string): string[] =>
  [address, ...root._phoneNumberVariants(address)].map(lookupKey);

function phoneBookLoan(root: Nuvra, contact: Contact): Partial<Contact> {
  const { email, name, photo, uri } = contact;
  const known = nameByUser(root, contact);
  const loan: Partial<Contact> = {};
  const otherPhoto = root._abPhotoUsable(photo) ? photo : root._abPhotoForContact(uri, known);
  if (otherPhoto !== (photo || null)) loan.photo = otherPhoto;
  const { avatarEmails } = root.state;
  const otherEmail = email || avatarEmails.get(lookupKey(uri)) || avatarEmails.get(lookupKey(known));
  if (otherEmail && otherEmail !== email) loan.email = otherEmail;
  const otherName = mayBeNamed(root, contact) && root._abNameForContact(uri);
  if (otherName && otherName !== name) loan.name = otherName;
  return loan;
}
