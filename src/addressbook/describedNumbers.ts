import type { Contact } from '../contacts/contact';
import { operations } from '../core/operations';
import { numberAsWritten, type UriRules } from '../foundation/uriRules';
import type { ServerContact } from '../nuvrartc/types';
import { attributeText } from './contactIdentity';
import type { Pass } from './Pass';

type Described = Pick<Contact, 'email' | 'name' | 'organization' | 'uri'>;

export const describedNumbers = operations({
  /**
   * Whether the user has said different things of who has a number as it is dialled at home, and of who has its one form. Then
   * they stay two, each with the number as it is: else something that was typed would be lost.
   */
  _abAreApart(written: string, canonical: string): boolean {
    const [texts, others] = [written, canonical].map((number) => this._abDescribedNumbers.get(number) ?? []);
    return texts!.some((text, place) => text && others![place] && text !== others![place]);
  },
});

/** What the user has said of those whom they have named. In each run anew, since other devices may have changed it. */
export async function describeNumbers(pass: Pass): Promise<void> {
  const { book, cards, root, rules } = pass;
  const described = new Map<string, readonly string[]>();
  const onlyHere = cards.filter(({ localProperties, remote_id }) => !remote_id && localProperties?.named);
  const isAny =
    onlyHere.some(({ uri }) => uri.startsWith('0')) ||
    book.contacts.some(({ uris }) => uris.some(({ uri }) => uri.startsWith('0')));
  for (const one of isAny ? [...book.contacts, ...onlyHere] : []) {
    await pass.next();
    const card = 'attributes' in one ? namedCard(rules, one) : one;
    const number = card && rules.isPhoneNumber(card.uri) ? numberAsWritten(card.uri) : '';
    if (!card || !number || number.startsWith('00')) continue;
    const texts = [card.name, card.organization, card.email];
    described.set(
      number,
      texts.map((text) => text.trim().toLowerCase()),
    );
  }
  // With others, all addresses of the book are read anew.
  if (JSON.stringify([...described]) !== JSON.stringify([...root._abDescribedNumbers]))
    root._abDescribedNumbers = described;
}

/** Null for who is called as the phone book or the network has it. Other makers' clients know nothing but names. */
function namedCard(rules: UriRules, contact: ServerContact): Described | null {
  const { attributes, name } = contact;
  const uri = rules.chosenDefaultUri(contact) ?? '';
  const isTyped = attributes['named'] === true || (!('muted' in attributes) && !rules.isUriEcho(name, uri));
  const [organization, email] = ['organization', 'email'].map((field) => attributeText(contact, field));
  return isTyped ? { uri, name, organization: organization!, email: email! } : null;
}
