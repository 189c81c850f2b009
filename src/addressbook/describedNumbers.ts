import type { Contact } from '../contacts/contact';
import { operations } from '../core/operations';
import type { Nuvra } from '../core/Nuvra';
import { numberAsWritten, type UriRules } from '../foundation/uriRules';
import type { ServerContact } from '../nuvrartc/types';
import { attributeText } from './contactIdentity';
import type { Pass } from './Pass';

type Described = Pick<Contact, 'email' | 'localProperties' | 'name' | 'organization' | 'uri'>;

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

/** What the user has said of whom. In each run anew, since other devices may have changed it. */
export async function describeNumbers(pass: Pass): Promise<void> {
  const { book, cards, root, rules } = pass;
  const described = new Map<string, readonly string[]>();
  const onlyHere = cards.filter(({ remote_id }) => !remote_id);
  for (const one of [...book.contacts, ...onlyHere]) {
    await pass.next();
    const card = 'attributes' in one ? cardOf(rules, one) : one;
    const number = rules.isPhoneNumber(card.uri) ? numberAsWritten(card.uri) : '';
    const texts = number && !number.startsWith('00') ? textsOf(root, card) : [];
    if (texts.some(Boolean)) described.set(number, texts);
  }
  const isAny = [...described.keys()].some((number) => number.startsWith('0'));
  const found = isAny ? [...described] : [];
  // With others, all addresses of the book are read anew.
  if (JSON.stringify(found) !== JSON.stringify([...root._abDescribedNumbers]))
    root._abDescribedNumbers = new Map(found);
}

function cardOf(rules: UriRules, contact: ServerContact): Described {
  const { named, stranger } = contact.attributes;
  return {
    uri: rules.chosenDefaultUri(contact) ?? '',
    name: contact.name,
    organization: attributeText(contact, 'organization'),
    email: attributeText(contact, 'email'),
    localProperties: { named: named === true, isStranger: stranger === true },
  };
}

/** A name only counts if the user has typed it. */
function textsOf(root: Nuvra, { email, localProperties, name, organization, uri }: Described): string[] {
  const { isStranger, named } = localProperties ?? {};
  const isGiven = isStranger || root._abNameIsEcho(name, uri) || name === root._abNameForContact(uri);
  return [named || !isGiven ? name : '', organization, email].map((text) => text.trim().toLowerCase());
}
