import { expect, test } from 'vitest';
import type { Contact } from '../../contacts/contact';
import { navigationItems } from './homeCategories';
import type { HomeView } from './readyBoxState';

const contact = (tags: string[] = [], change: Partial<Contact> = {}): Contact =>
  ({ uri: 'ann@home.test', tags, ...change }) as Contact;
const deleted = contact([], { deletedTimestamp: '2026-01-01T00:00:00Z' });

const items = (change: Partial<HomeView>): ReturnType<typeof navigationItems> =>
  navigationItems({
    allContacts: [],
    blockedUris: [],
    contactsFilter: null,
    favoriteUris: [],
    graveyardCount: 0,
    historyPeriodFilter: null,
    missedCalls: [],
    myInvitedParties: {},
    navigationItems: { today: false, recent: false, conference: false },
    ...change,
  } as unknown as HomeView);
const titles = (change: Partial<HomeView>): string[] => items(change).map(({ title }) => title);

test('only tabs that lead somewhere are offered', () => {
  expect(titles({})).toEqual(['All', 'Calls', 'Test']);
  expect(
    titles({
      allContacts: [contact(['chat']), contact(['tel']), contact([], { uri: 'garden@conference.home.test' }), deleted],
      blockedUris: ['mallory@home.test'],
      missedCalls: ['bob@home.test'],
      navigationItems: { today: true, recent: true, conference: false },
    }),
  ).toEqual(['All 3', 'Recent', 'Messages', 'Calls', 'Tel', 'Missed', 'Blocked', 'Conference', 'Test', 'Deleted']);
});

test('nobody is invited to a test number or a room', () => {
  const rooms = { myInvitedParties: { garden: ['bob@home.test'] } };
  expect(titles({ ...rooms, inviteContacts: true })).toEqual(['All', 'Calls']);
  expect(titles({ ...rooms, shareToContacts: true })).toEqual(['All', 'Calls', 'Conference']);
});

test('the tags that the user gave are groups, as he wrote them', () => {
  const groups = items({ allContacts: [contact(['work', ' vip ', 'muted']), contact(['Work', 'Calls', 'chess'])] });
  expect(groups.slice(3).map(({ icon, key, title }) => [key, title, icon])).toEqual([
    ['Work', 'Work', 'briefcase'],
    ['chess', 'Chess', 'tag'],
    ['vip', 'Vip', 'crown'],
    ['work', 'Work', 'briefcase'],
  ]);
});

test.each<[string, Contact[], number, string, string[]]>([
  ['with both', [deleted], 2, 'deleted', ['All', 'Deleted', 'Graveyard']],
  ['with an empty Deleted folder', [], 2, 'graveyard', ['All', 'Graveyard']],
  ['with an empty graveyard', [deleted], 0, 'deleted', ['All', 'Deleted']],
])('among deleted people, there are only their folders: %s', (_, allContacts, graveyardCount, contactsFilter, tabs) => {
  const shown = items({ allContacts, graveyardCount, contactsFilter });
  expect(shown.map(({ title }) => title)).toEqual(tabs);
  expect(shown.find(({ selected }) => selected)?.key).toBe(contactsFilter);
});
