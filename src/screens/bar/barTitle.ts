import type { Contact } from '../../contacts/contact';
import { nameFromAddress } from '../../contacts/contactAddress';
import { isAnonymous, isPhoneNumber } from '../../foundation/addresses';
import { userPart } from '../../foundation/addressParts';
import { prettifyName } from '../../foundation/prettifyName';

export interface BarTitle {
  title: string;
  subtitle: string;
}

export const isConference = ({ conference, tags }: Pick<Contact, 'conference' | 'tags'>): boolean =>
  conference || tags.includes('conference');

/** Whom the screen is about: the contact whose chat is open, else the user. */
export function barTitle(contact: Contact | null, accountId: string, displayName: string): BarTitle {
  if (!contact) return { title: displayName || ownName(accountId), subtitle: accountId };
  return {
    title: isAnonymous(contact.uri) ? 'Anonymous caller' : contactName(contact),
    subtitle: isConference(contact) ? 'Conference room' : shownAddress(contact),
  };
}

export function contactName({ name, uri }: Pick<Contact, 'name' | 'uri'>): string {
  const given = name.trim();
  return given && given !== uri ? given : nameFromAddress(uri);
}

const ownName = (accountId: string): string =>
  (accountId.includes('@') && (prettifyName(userPart(accountId)) || userPart(accountId))) || 'Myself';

/** A telephone number is the same at every server. */
const shownAddress = ({ tags, uri }: Contact): string =>
  isPhoneNumber(uri) || tags.includes('tel') ? userPart(uri) : uri;
