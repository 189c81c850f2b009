import type { ServerContact } from '../nuvrartc/types';

/** A contact of the server, with what tells people apart. */
export interface Listed {
  contact: ServerContact;
  /** In server form, the main one first. */
  addresses: readonly string[];
  /** Its main address. A client that names none may mean the one that it lists first, too. */
  mains: readonly string[];
  name: string;
  /** Those of its addresses that the name only repeats: "Bob" has bob@alpha.test. */
  repeated: readonly string[];
}

/** All contacts of one person, in the order of their ids. */
type Person = readonly Listed[];

/** Who is whom, in an order that is the same on every device. Who fits several joins the first. */
export function groupedByPerson(all: readonly Listed[]): Person[] {
  const each: Person[] = all.toSorted(byId).map((listed) => [listed]);
  let people = each.reduce(joining(haveSameMain), []);
  for (let count = 0; count !== people.length; ) {
    count = people.length;
    people = people.reduce(joining(areOne), []);
  }
  return people;
}

const byId = (one: Listed, other: Listed): number => (one.contact.id < other.contact.id ? -1 : 1);

const joining =
  (isSame: (one: Person, other: Person) => boolean) =>
  (people: Person[], next: Person): Person[] => {
    const place = people.findIndex((person) => isSame(person, next));
    return place < 0 ? [...people, next] : people.with(place, [...people[place]!, ...next].sort(byId));
  };

export const haveSameMain = ([one]: Person, [other]: Person): boolean => one!.addresses[0] === other!.addresses[0];

/**
 * The main address of one is among the other's, and they don't have two different names. A further address alone may be
 * shared, as a family's number is.
 */
export function areOne(one: Person, other: Person): boolean {
  const [name, otherName] = [nameBeside(other, one), nameBeside(one, other)];
  return (!name || !otherName || name === otherName) && (lists(one, other) || lists(other, one));
}

/** What tells them apart from the other: an address that both have is no name, but "Bob" isn't the "Office" whose number he has. */
const nameBeside = (other: Person, person: Person): string | undefined => {
  const isShared = (address: string): boolean => other.some(({ addresses }) => addresses.includes(address));
  return person.find(({ name, repeated }) => name && !repeated.some(isShared))?.name.toLowerCase();
};

const lists = (one: Person, other: Person): boolean =>
  one.some(({ addresses }) => other.some(({ mains }) => mains.some((main) => addresses.includes(main))));
