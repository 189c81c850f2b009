import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { userPart } from '../foundation/addressParts';
import { timestampedLog } from '../foundation/log';
import { isTelephoneUser } from '../foundation/phoneNumbers';
import { phone } from '../platform/phone';
import type { Contact } from './contact';
import { withChanges } from './contactLists';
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
    const isOwnName = ![lookupKey(address), userPart(lookupKey(address))].includes(lookupKey(name));
    const keys = [...phoneBookKeys(this, address), ...(isOwnName ? [lookupKey(name)] : [])];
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

function phoneBookKeys(root: Nuvra, address: string): string[] {
  const user = userPart(address);
  const isElsewhere = isTelephoneUser(user) && !root._abRules.isPhoneNumber(address);
  return (isElsewhere ? [address] : [address, ...root._phoneNumberVariants(address), user]).map(lookupKey);
}

function phoneBookLoan(root: Nuvra, { email, name, photo, uri }: Contact): Partial<Contact> {
  const loan: Partial<Contact> = {};
  const otherPhoto = root._abPhotoUsable(photo) ? photo : root._abPhotoForContact(uri, name);
  if (otherPhoto !== (photo || null)) loan.photo = otherPhoto;
  const { avatarEmails } = root.state;
  const otherEmail = email || avatarEmails.get(lookupKey(uri)) || avatarEmails.get(lookupKey(name));
  if (otherEmail && otherEmail !== email) loan.email = otherEmail;
  const otherName = root._abNameIsEcho(name, uri) && root._abNameForContact(uri);
  if (otherName && otherName !== name) loan.name = otherName;
  return loan;
}
