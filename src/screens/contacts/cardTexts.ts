import { nameFromAddress } from '../../contacts/contactAddress';
import { isAnonymous, isConferenceUri, isPhoneNumber } from '../../foundation/addresses';
import { domainOf, userPart } from '../../foundation/addressParts';
import type { Listed } from './contactListRules';

export interface CardView {
  /** Contacts are being searched. */
  searchMode: boolean;
  /** The Deleted folder or the graveyard shows. */
  forceUriSubtitle: boolean;
  defaultDomain: string;
  defaultConferenceDomain: string;
}

export interface CardTexts {
  title: string;
  subtitle: string;
  isTelephone: boolean;
}

/** How a contact is called in the list, and what stands below that. */
export function cardTexts(contact: Listed, view: CardView): CardTexts {
  const { name, tags, uri } = contact;
  const isOwnRoom = domainOf(uri) !== '' && domainOf(uri) === view.defaultConferenceDomain.toLowerCase();
  const isTelephone = !isOwnRoom && (isPhoneNumber(uri) || tags.includes('tel'));
  const isRoom = isOwnRoom || isConferenceUri(uri);
  const given = name.trim() === uri ? '' : name.trim();
  const unnamed = isRoom ? `Room ${userPart(uri)}` : nameFromAddress(uri);
  const address = isTelephone ? userPart(uri) : uri;
  return {
    title: isAnonymous(uri) ? 'Anonymous caller' : given || unnamed,
    subtitle: subtitle(contact, view, address, isRoom ? roomKind(contact) : address),
    isTelephone,
  };
}

function subtitle({ lastMessage, tags, uri }: Listed, view: CardView, address: string, otherwise: string): string {
  if (view.forceUriSubtitle) return uri;
  if (!view.searchMode) return lastMessage || otherwise;
  const isAtHome = view.defaultDomain !== '' && domainOf(uri) === view.defaultDomain.toLowerCase();
  return tags.includes('synthetic') && isAtHome ? userPart(uri) : address;
}

const roomKinds = new Map([
  ['audio', 'Audio conference'],
  ['video', 'Video conference'],
]);
const roomKind = ({ lastCallMedia = [], lastCallMediaType }: Listed): string =>
  roomKinds.get(lastCallMediaType ?? lastCallMedia.at(-1) ?? '') ?? 'Conference';
