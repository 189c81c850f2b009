import type { PhoneBookCard } from '../../src/platform/phoneBook';

const people: [givenName: string, familyName: string, company: string, email: string, number: string][] = [
  ['Alice', 'de Vries', '', 'alice@alpha.test', '+31 20 555 0101'],
  ['Bob', 'Nkemelu', '', 'bob@alpha.test', '+31 20 555 0102'],
  ['Carol', 'Lindqvist', 'Lindqvist Bikes', 'carol@alpha.test', '+46 8 555 0103'],
  ['Dan', 'Ferreira', '', 'dan@beta.test', '+351 21 555 0104'],
  ['', '', 'Dental practice Oost', '', '020-555 0105'],
];

/** Who stands in the phone book of a new phone. */
export const seededPhoneBook: PhoneBookCard[] = people.map(
  ([givenName, familyName, company, email, number], index) => ({
    recordID: String(index + 1),
    givenName,
    familyName,
    company,
    hasThumbnail: false,
    thumbnailPath: '',
    phoneNumbers: [{ label: 'mobile', number }],
    emailAddresses: email ? [{ label: 'home', email }] : [],
  }),
);
