import { expect, test } from 'vitest';
import type { Contact } from './contact';
import { navigationItems } from './findingContacts';

const lastActive = (timestamp: Date, details: Partial<Contact> = {}): Contact =>
  ({ timestamp, tags: [], conference: false, ...details }) as unknown as Contact;

test('the home screen offers the days on which somebody was active', () => {
  const now = new Date(2026, 4, 10, 9, 30);
  const items = (...contacts: Contact[]): object => navigationItems(contacts, now);
  const none = { today: false, recent: false, conference: false };
  expect(items()).toEqual(none);
  expect(items(lastActive(new Date(2026, 4, 7, 23, 59)))).toEqual(none);
  expect(items(lastActive(new Date(2026, 4, 8, 10)))).toEqual({ ...none, recent: true });
  expect(items(lastActive(new Date(2026, 4, 10, 1)))).toEqual({ ...none, today: true, recent: true });
  expect(items(lastActive(new Date(0), { tags: ['conference'] }))).toEqual({ ...none, conference: true });
});
