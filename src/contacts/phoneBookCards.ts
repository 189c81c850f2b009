import type { PhoneBookCard } from '../platform/phoneBook';
import { phone } from '../platform/phone';
import { lookupKey, pictureUri } from './pictureLocations';
import type { ContactsState, PhoneBookEntry } from './state';

export type PhoneBookLists = Pick<ContactsState, 'contacts' | 'avatarPhotos' | 'avatarNames' | 'avatarEmails'>;

/** One entry for each number and e-mail address, and what other contacts can borrow. The first card with a key wins. */
export function readCards(
  cards: readonly PhoneBookCard[],
  variantsOf: (phoneNumber: string) => string[],
): PhoneBookLists {
  const entries = new Map<string, PhoneBookEntry>();
  const photos = new Map<string, string>();
  const names = new Map<string, string>();
  const emails = new Map<string, string>();

  for (const card of cards) {
    const name = nameOf(card);
    if (!name) continue;
    const photo = card.hasThumbnail ? pictureUri(card.thumbnailPath) : null;
    const [email] = card.emailAddresses.map((one) => bare(one.email)).filter(Boolean);
    const enter = (uri: string, label: string, kind: 'phone' | 'email'): void => {
      if (entries.has(uri)) return;
      entries.set(uri, { id: phone.crypto.uuid(), name, uri, type: 'contact', photo, label, tags: ['contact', kind] });
    };
    addNew(photos, [name], photo);
    addNew(emails, [name], email);
    for (const { label, number } of card.phoneNumbers) {
      const uri = bare(number).replaceAll('-', '');
      if (!uri) continue;
      const forms = [uri, ...variantsOf(uri)];
      addNew(photos, forms, photo);
      addNew(names, forms, name);
      addNew(emails, [uri], email);
      enter(uri, label, 'phone');
    }
    for (const one of card.emailAddresses) {
      const uri = bare(one.email);
      if (!uri) continue;
      addNew(photos, [uri], photo);
      enter(uri, one.label, 'email');
    }
  }
  return { contacts: [...entries.values()], avatarPhotos: photos, avatarNames: names, avatarEmails: emails };
}

function nameOf({ company, familyName, givenName }: PhoneBookCard): string {
  const ownName = [givenName, familyName].map((part) => (part ?? '').trim()).filter(Boolean);
  return ownName.join(' ') || (company ?? '').trim();
}

function bare(address: string): string {
  return address.replace(/[\s()]/g, '');
}

function addNew(map: Map<string, string>, keys: readonly string[], value: string | null | undefined): void {
  if (!value) return;
  for (const key of keys.map(lookupKey)) if (key && !map.has(key)) map.set(key, value);
}
