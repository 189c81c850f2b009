import { expect, test } from 'vitest';
import {
  type ContactMenuFacts,
  contactMenu,
  type MainMenuFacts,
  type MenuEntry,
  mainMenu,
  submenus,
} from './menuEntries';

const labels = (menu: MenuEntry[]): string[] => menu.map((entry) => (entry === 'divider' ? '—' : entry.label));

const alone: MainMenuFacts = {
  isFolded: false,
  isInCall: false,
  isConnected: true,
  hasPublicKey: true,
  isSyncing: false,
  autoAnswers: false,
  mayAutoAnswer: false,
};

/** Somebody with whom the user has written. */
const friend: ContactMenuFacts = {
  isFolded: false,
  isInCall: false,
  isConnected: true,
  hasPublicKey: true,
  isConference: false,
  isRoom: false,
  isAnonymous: false,
  isBlocked: false,
  isFavorite: false,
  isTest: false,
  isMyself: false,
  hasMessages: true,
  hasFiles: false,
  hasPausedTransfers: false,
  isAutoDialed: false,
  isDeveloper: false,
  rejectsAnonymous: false,
  hasCallButtons: false,
  hasLocationButton: false,
  location: { isLive: false, ownShare: null, hasSessions: false, isTwoWay: true, isSimulating: false },
};

test('the main menu, at rest and during a call', () => {
  expect(labels(mainMenu(alone))).toEqual([
    'Add contact...',
    'Join conference...',
    'Call me, maybe?',
    '—',
    'Private key...',
    'Storage...',
    'Settings...',
    'Logs…',
    'About Tesmo',
    '—',
    'Sign out',
  ]);
  const inCall = { ...alone, isInCall: true };
  expect(labels(mainMenu(inCall))).toEqual([
    'Add contact...',
    'Private key...',
    'Storage...',
    'Settings...',
    'Logs…',
    'About Tesmo',
  ]);
  expect(labels(submenus.keyMenuVisible(inCall))).toEqual(['Show public key']);
  expect(submenus.storageMenuVisible(inCall)).toEqual([]);
  expect(labels(submenus.settingsMenuVisible(inCall))).toEqual(['Preferences...', 'Permissions']);
});

test('a folded phone keeps the few entries that fit it', () => {
  const folded = { ...alone, isFolded: true, mayAutoAnswer: true };
  expect(labels(mainMenu(folded))).toEqual(['Join conference...', '—', 'Auto-answer Mode', 'Logs…', 'About Tesmo']);
});

test('without a key of their own, the user can import one', () => {
  expect(labels(submenus.keyMenuVisible({ ...alone, hasPublicKey: false }))[0]).toBe('Import private key...');
});

test("a friend's menu", () => {
  expect(labels(contactMenu(friend))).toEqual([
    'Edit contact...',
    'Do Not Disturb...',
    '—',
    'Audio call',
    'Video call',
    'Conference call',
    '—',
    'Share location...',
    'Request location...',
    '—',
    'Delete messages...',
    '—',
    'Show public key',
    'Send my public key',
    'Favorite',
    'Block',
    '—',
    'Delete contact...',
  ]);
});

test.each<[string, Partial<ContactMenuFacts>, { has?: string[]; lacks?: string[] }]>([
  ['a favourite', { isFavorite: true }, { has: ['✓ Favorite'], lacks: ['Block', 'Delete contact...'] }],
  [
    'whoever is blocked',
    { isBlocked: true },
    { has: ['Unblock'], lacks: ['Favorite', 'Audio call', 'Video call', 'Conference call', 'Share location...'] },
  ],
  [
    'the user',
    { isMyself: true, location: { ...friend.location, isTwoWay: false } },
    { has: ['Share location...'], lacks: ['Send my public key', 'Favorite', 'Block', 'Delete contact...'] },
  ],
  [
    'an anonymous caller',
    { isAnonymous: true, rejectsAnonymous: true, hasPublicKey: false },
    { has: ['Delete messages...', 'Allow anonymous callers'], lacks: ['Edit contact...', 'Audio call', 'Block'] },
  ],
  [
    'a conference',
    { isConference: true },
    {
      has: ['Configure...', 'Join conference...', 'Share link...', 'Remove conference'],
      lacks: ['Audio call', 'Block'],
    },
  ],
  [
    'somebody whom the home screen offers to call',
    { hasCallButtons: true },
    { has: ['Conference call'], lacks: ['Audio call', 'Video call'] },
  ],
  [
    'somebody who knows where the user is',
    { location: { ...friend.location, isLive: true, ownShare: { isPaused: true, canBeSimulated: false } } },
    { has: ['Resume sharing', 'Stop sharing location'], lacks: ['Share location...', 'Pause sharing'] },
  ],
  [
    'somebody whom another device tells where the user is',
    { location: { ...friend.location, isLive: true, hasSessions: true } },
    { has: ['Stop sharing location', 'Location sessions...'], lacks: ['Pause sharing', 'Resume sharing'] },
  ],
  [
    'somebody who has never answered',
    { location: { ...friend.location, isTwoWay: false } },
    { lacks: ['Share location...', 'Request location...'] },
  ],
  [
    'a chat whose files wait',
    { hasFiles: true, hasPausedTransfers: true },
    { has: ['Delete files...', 'Resume transfers'] },
  ],
])('the menu of %s', (_, facts, { has = [], lacks = [] }) => {
  const menu = labels(contactMenu({ ...friend, ...facts }));
  expect(menu).toEqual(expect.arrayContaining(has));
  for (const label of lacks) expect(menu).not.toContain(label);
});

test('whoever is only tagged as a conference is edited like any other contact', () => {
  const edits = (facts: Partial<ContactMenuFacts>): unknown => contactMenu({ ...friend, ...facts })[0];
  expect(edits({ isConference: true })).toMatchObject({ label: 'Configure...', action: 'editContact' });
  expect(edits({ isConference: true, isRoom: true })).toMatchObject({ action: 'editConference' });
});

test('lines stand between entries only', () => {
  const nothing = {
    ...friend,
    hasPublicKey: false,
    hasMessages: false,
    isMyself: true,
    location: { ...friend.location, isTwoWay: false },
  };
  const menu = labels(contactMenu({ ...nothing, isInCall: true }));
  expect(menu).toEqual(['Edit contact...', 'Do Not Disturb...']);
});
