/*
 * Checks who stands in the contact list and in which order, by comparing the rows as one line of
 * text. The cases share a fixed set of people and one base query, and a case lays its few changes
 * over that query. The query goes through candidates first and rows second, because the rows are
 * sorted and filtered from the candidates. The number table near the end skips both steps and asks
 * the text match directly.
 */
import { expect, test } from 'vitest';
import type { Contact } from '../../contacts/contact';
import type { PhoneBookEntry } from '../../contacts/state';
import { findCandidates, type ListQuery, matchContact, rowsOf } from './contactListRules';

/**
 * The id is the address unless a case gives another. A search looks for ids among the stored
 * contacts, so these people come before cards and new contacts.
 */
const contact = (uri: string, more: Partial<Contact> = {}): Contact =>
  ({ id: uri, uri, uris: [], name: '', tags: [], storage: 0, ...more }) as Contact;
const at = (day: number): Date => new Date(2024, 0, day);
/**
 * This id matches no stored contact, so a search puts cards after stored people and drops a card
 * whose address is stored. When people are invited, only cards tagged phone are left.
 */
const card = (uri: string, name: string, kind: 'phone' | 'email' = 'phone'): PhoneBookEntry =>
  ({ id: `card ${uri}`, uri, name, type: 'contact', tags: ['contact', kind] }) as PhoneBookEntry;

const ana = contact('ana@alpha.test', { name: 'Ana Lopez', timestamp: at(5), tags: ['favorite', 'messages'] });
/**
 * Bob has a call time but no calls tag, and Carol has the tag but no time. Both belong among the
 * calls, with Carol last because there is no time to sort her by.
 */
const bob = contact('bob@alpha.test', { name: 'Bob', timestamp: at(9), lastCallTimestamp: at(2), storage: 7 });
const carol = contact('carol@beta.test', { name: 'Carol', timestamp: at(7), tags: ['calls', 'blocked'], storage: 9 });
const phone = contact('+31201234567', { name: 'Dentist', timestamp: at(3), tags: ['tel'], lastCallTimestamp: at(4) });
const room = contact('tea@conference.alpha.test', { timestamp: at(8), tags: ['conference'], lastCallTimestamp: at(8) });
const echo = contact('3333@alpha.test', { name: 'Echo', timestamp: at(1), tags: ['test'] });
const gone = contact('gone@alpha.test', { name: 'Gone', timestamp: at(6), deletedTimestamp: '2024-01-06' });
const tomb = contact('tomb@alpha.test', { name: 'Tomb', timestamp: at(6), deleted: true });
/**
 * Day 0 of January is 31 December, which makes the guest the oldest.
 */
const guest = contact('anonymous@anonymous.invalid', { name: 'Guest', timestamp: at(0) });

const query: ListQuery = {
  account: { id: 'me@alpha.test' } as ListQuery['account'],
  allContacts: [ana, bob, carol, phone, room, echo, gone, guest],
  graveyardContacts: [tomb],
  contacts: [
    card('+3155555', 'Andrew'),
    card('andrew@mail.test', 'Andrew', 'email'),
    card('0201234567', 'The dentist'),
  ],
  blockedUris: ['carol@beta.test'],
  contactsFilter: null,
  contactSource: 'nuvra',
  defaultDomain: 'alpha.test',
  inviteContacts: false,
  newContactFunc: (uri) => (uri.startsWith('@') ? null : contact(uri.replace(/^(\+\d+)@.*/, '$1'), { id: 'new' })),
  orderBy: 'timestamp',
  periodFilter: null,
  pstnRules: { replaceLeadingZero: '+31' },
  searchMessages: false,
  shareToContacts: false,
  sortOrder: 'desc',
  sourceContact: null,
  targetUri: '',
};
const list = (change: Partial<ListQuery>): string => {
  const asked = { ...query, ...change };
  const rows = rowsOf(findCandidates(asked), asked);
  return rows.map(({ name, searchNew, uri }) => (searchNew ? `new ${uri}` : name || uri)).join(', ');
};

test.each<[string, Partial<ListQuery>, string]>([
  ['newest first', {}, 'Bob, tea@conference.alpha.test, Ana Lopez, Dentist, Echo, Guest'],
  ['oldest first', { sortOrder: 'asc' }, 'Guest, Echo, Dentist, Ana Lopez, tea@conference.alpha.test, Bob'],
  ['largest first', { orderBy: 'size', contactsFilter: 'calls' }, 'Carol, Bob, Dentist'],
  ['calls by their time, also without the tag', { contactsFilter: 'calls' }, 'Dentist, Bob, Carol'],
  ['blocked people in their own folder', { contactsFilter: 'blocked' }, 'Carol'],
  ['nobody of a blocked server', { blockedUris: ['@alpha.test'] }, 'tea@conference.alpha.test, Carol, Dentist, Guest'],
  ['rooms with or without the tag', { contactsFilter: 'conference' }, 'tea@conference.alpha.test'],
  ['deleted people', { contactsFilter: 'deleted' }, 'Gone'],
  ['among the deleted only those searched', { contactsFilter: 'deleted', targetUri: 'bob' }, ''],
  [
    'deleted people who were blocked',
    { contactsFilter: 'deleted', allContacts: [{ ...gone, tags: ['blocked'] }], blockedUris: [gone.uri] },
    'Gone',
  ],
  ['the graveyard', { contactsFilter: 'graveyard' }, 'Tomb'],
  ['a search beyond the category', { contactsFilter: 'favorite', targetUri: 'ec' }, 'Echo'],
])('the list shows %s', (_, change, rows) => expect(list(change)).toBe(rows));

// The seven latest are addresses 8 down to 2. Address 7 is then dropped as blocked and 1 doesn't
// move up, so six rows remain.
test('"Recent" takes its seven before the other rules', () => {
  const people = Array.from({ length: 9 }, (_, day) => contact(`${day}@beta.test`, { timestamp: at(day + 1) }));
  const change = { allContacts: people, periodFilter: 'recent' as const, blockedUris: ['7@beta.test'] };
  expect(list(change)).toBe('8@beta.test, 6@beta.test, 5@beta.test, 4@beta.test, 3@beta.test, 2@beta.test');
});

test.each([
  ['ana', 'Ana Lopez'],
  ['ec', 'Echo, new ec@alpha.test'],
  ['andr', 'new andr@alpha.test, Andrew, Andrew'],
  ['ana lopez', 'Ana Lopez'],
  ['zoe@beta.test', 'new zoe@beta.test'],
  ['@alpha.test', ''],
  ['gone', 'Gone'],
  ['gone@alpha.test', 'Gone'],
  ['gon', 'new gon@alpha.test'],
  ['+31201234567', 'Dentist, The dentist'],
])('"%s" finds %s', (targetUri, rows) => expect(list({ targetUri })).toBe(rows));

test('the address that was typed in full comes before other names', () => {
  const others = [contact('bobby@alpha.test', { name: 'Anabob' }), bob];
  expect(list({ allContacts: others, contacts: [], targetUri: 'bo' })).toBe('Anabob, Bob, new bo@alpha.test');
  expect(list({ allContacts: others, contacts: [], targetUri: 'bob' })).toBe('Bob, Anabob');
});

test.each(['eve@work.test', 'eve@wo', '+31205550000', '0205550'])(
  '"%s" finds who has it beside another address',
  (text) => {
    const eve = contact('eva@alpha.test', { name: 'Eva', uris: ['eva@alpha.test', 'eve@work.test', '+31205550000'] });
    // Only the start is compared, since a new contact for a half-typed address may follow her.
    expect(list({ allContacts: [ana, eve], contacts: [], targetUri: text })).toMatch(/^Eva/);
  },
);

test.each<[string, Partial<ListQuery>, string]>([
  ['be invited', { inviteContacts: true }, 'Bob, Ana Lopez, Dentist, The dentist, Andrew'],
  [
    'get something shared',
    { shareToContacts: true, sourceContact: bob, contactSource: 'ab' },
    'Ana Lopez, Myself, Guest',
  ],
])('only some people can %s', (_, change, rows) => {
  // The user's own address in capitals: it must be recognised and left out of invitations, yet can
  // still receive something shared.
  const allContacts = [...query.allContacts, contact('ME@alpha.test', { name: 'Myself', timestamp: at(4) })];
  expect(list({ ...change, allContacts })).toBe(rows);
});

test('the phone book alone has no categories', () => {
  // Cards have no times, so names decide, and the descending order turns them round.
  expect(list({ contactSource: 'ab' })).toBe('The dentist, Andrew, Andrew');
  expect(list({ contactSource: 'ab', contactsFilter: 'favorite' })).toBe('');
});

// With country code 31, "020123" becomes "3120123", which also fits a number written with 00 in
// front. "31" alone leaves no digits after the code and finds nothing.
test.each([
  ['+31201234567', '020123', true],
  ['0031201234567', '020123', true],
  ['0201234567', '+3120123', true],
  ['0201234567', '003120123', true],
  ['+31201234567', '3120', true],
  ['+31201234567', '00', false],
  ['+31201234567', '0', false],
  ['+32201234567', '020123', false],
  ['0201234567', '31', false],
  ['ana@alpha.test', 'lop', true],
  ['ana@alpha.test', 'ALPHA', false],
])('%s is found by "%s": %s', (uri, text, found) =>
  expect(
    matchContact(contact(uri, { name: uri.startsWith('ana') ? 'Ana Lopez' : '' }), text, [], query.pstnRules),
  ).toBe(found),
);
