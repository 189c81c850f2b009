import { expect, test } from 'vitest';
import type { Contact } from '../../contacts/contact';
import { barTitle } from './barTitle';

const contact = (fields: Partial<Contact>): Contact =>
  ({ name: '', tags: [], conference: false, ...fields }) as Contact;

test.each([
  ['sales.team_east@home.test', '', 'Sales Team East', 'sales.team_east@home.test'],
  ['bob@home.test', ' Bob  ', 'Bob', 'bob@home.test'],
  ['bob@home.test', 'bob@home.test', 'Bob', 'bob@home.test'],
  ['+41 44 123 45@home.test', '', '+41 44 123 45', '+41 44 123 45'],
  ['guest7@guest.home.test', 'Guest', 'Anonymous caller', 'guest7@guest.home.test'],
])('the chat with %s, called "%s", is titled "%s"', (uri, name, title, subtitle) => {
  expect(barTitle(contact({ uri, name }), 'alice@home.test', 'Alice')).toEqual({ title, subtitle });
});

test('a room says what it is', () => {
  const room = contact({ uri: '1234@conference.home.test', name: 'Board', tags: ['conference'] });
  expect(barTitle(room, 'alice@home.test', 'Alice')).toEqual({ title: 'Board', subtitle: 'Conference room' });
});

test.each([
  ['alice.smith@home.test', 'Alice', 'Alice'],
  ['alice.smith@home.test', '', 'Alice Smith'],
  ['alice', '', 'Myself'],
  ['', '', 'Myself'],
])('at home, %s called "%s" reads "%s"', (accountId, displayName, title) => {
  expect(barTitle(null, accountId, displayName)).toEqual({ title, subtitle: accountId });
});
