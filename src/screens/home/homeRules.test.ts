import { expect, test } from 'vitest';
import { setNumberDomain } from '../../foundation/phoneNumbers';
import type { Contact } from '../../contacts/contact';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { Call } from '../../nuvrartc/types';
import * as rules from './homeRules';
import { firstReadyBoxState, type HomeView } from './readyBoxState';

const bob = { id: 'bob', uri: 'bob@home.test', publicKey: 'key' } as Contact;
const alice = { id: 'alice@home.test' } as HomeView['account'];
const { recorderState: silent } = firstReadyBoxState({ selectedContact: null });
const recorder = (change: Partial<typeof silent>): Partial<HomeView> => ({ recorderState: { ...silent, ...change } });
const nothing = (): void => undefined;

/** A phone held upright, with somebody's name typed and no chat open. */
const view = (change: Partial<HomeView> = {}): HomeView =>
  ({
    ...firstReadyBoxState({ selectedContact: null }),
    account: alice,
    activeLocationShares: {},
    canSend: () => true,
    defaultConferenceDomain: 'rooms.home.test',
    messages: {},
    requestMicPermission: async () => true,
    searchMessages: false,
    selectedContact: null,
    sharedContent: [],
    showConferenceModalFunc: nothing,
    startLocationShare: nothing,
    targetUri: 'bob',
    ...change,
  }) as HomeView;

const landscape = { isLandscape: true };
const tablet = { isTablet: true };
const chat = { selectedContact: bob };

test.each<[string, Partial<HomeView>, boolean]>([
  ['on the contact list', {}, true],
  ['on a phone that lies on its side', { ...landscape, targetUri: '' }, false],
  ['there, while contacts are searched', { ...landscape, targetUri: '', searchContacts: true }, true],
  ['there, with a text that narrows the list', landscape, true],
  ['there, with the keypad open', { ...landscape, showAbDialpad: true }, true],
  ['on a tablet on its side', { ...landscape, ...tablet }, true],
  ['over a chat', chat, false],
  ['over a chat whose messages are searched', { ...chat, searchMessages: true }, true],
  ['over the pictures of a chat', { ...chat, searchMessages: true, messagesCategoryFilter: 'image' }, false],
  ['over a chat, while others are invited', { ...chat, inviteContacts: true }, true],
])('the search field %s', (_, change, shows) => {
  expect(rules.showSearchBar(view(change))).toBe(shows);
});

test.each<[string, Partial<HomeView>, boolean]>([
  ['with a typed text', {}, true],
  ['without one', { targetUri: '' }, false],
  ['on a phone on its side', landscape, false],
  ['over a chat', { ...chat, targetUri: bob.uri }, true],
  ['over a chat on a tablet, also on its side', { ...chat, ...tablet, ...landscape, targetUri: '' }, true],
  ['while a message is typed', { ...chat, keyboardVisible: true }, false],
  ['while a message is typed during a call', { ...chat, keyboardVisible: true, call: {} as Call }, true],
  [
    'while something waits to be shared, before anything else',
    { shareToContacts: true, contactsFilter: 'blocked' },
    true,
  ],
  ['among the blocked', { contactsFilter: 'blocked' }, false],
  ['while a memo is armed', recorder({ recordArmed: true }), false],
  ['while a memo is recorded', recorder({ recordArmed: true, recording: true }), true],
  ['while a received memo plays', recorder({ msgPlaybackActive: true }), false],
])('the action buttons %s', (_, change, shows) => {
  expect(rules.showButtonsBar(view(change))).toBe(shows);
});

test.each([
  // Text, and whether it can be written to, called, seen and met in a room.
  ['bob', true, true, true, true],
  ['bob@home.test', true, true, true, true],
  ['bob@home', false, false, false, true],
  ['Ana Lopez', false, false, false, false],
  ['', false, false, false, true],
  ['+41446681800', false, true, false, false],
  ['020 765 43 21', false, false, false, false],
  ['+31207654321@rooms.home.test', false, true, true, false],
  ['+31207654321@other.test', false, true, false, false],
  ['3333@home.test', false, true, true, true],
  ['4444@home.test', true, true, false, true],
  ['guest7@guest.home.test', false, false, false, true],
  ['garden@conference.home.test', false, true, true, false],
  ['garden@rooms.home.test', true, true, true, false],
  ['https://home.test/call/bob', true, true, true, false],
  ['https://home.test/conference/garden', true, true, true, true],
])('"%s": chat %s, audio %s, video %s, conference %s', (targetUri, ...possible) => {
  setNumberDomain('ana@home.test');
  const typed = view({ targetUri });
  const disabled = [
    rules.chatButtonDisabled(typed),
    rules.callButtonDisabled(typed),
    rules.videoButtonDisabled(typed),
    rules.conferenceButtonDisabled(typed),
  ];
  expect(disabled.map((isDisabled) => !isDisabled)).toEqual(possible);
});

test('a long text that is no address is judged at once', () => {
  const start = process.cpuUsage();
  expect(rules.callButtonDisabled(view({ targetUri: `${'a'.repeat(10_000)}@` }))).toBe(true);
  expect(process.cpuUsage(start).user).toBeLessThan(500_000); // microseconds of work, however busy the machine is
});

const message = (direction: string, contentType = 'text/plain', system = false): ChatMessage =>
  ({ direction, contentType, system }) as ChatMessage;

test.each<[string, ChatMessage[], boolean]>([
  ['nobody has written', [], false],
  ['only one has written', [message('incoming'), message('incoming')], false],
  ['both have written', [message('incoming'), message('outgoing')], true],
  ['the answer was only a receipt', [message('incoming'), message('outgoing', 'message/imdn')], false],
  ['the answer was only a key', [message('incoming'), message('outgoing', 'text/pgp-public-key')], false],
  ['the answer is the app’s own note', [message('incoming'), message('outgoing', 'text/plain', true)], false],
  ['a place was shared before', [message('incoming', 'application/nuvra-location-sharing')], true],
])('a place can be shared, or not, where %s', (_, messages, shows) => {
  expect(rules.showLocationShareButton(view({ ...chat, messages: { [bob.uri]: messages } }))).toBe(shows);
});

test.each<[string, Partial<HomeView>, boolean]>([
  ['a share runs already', { activeLocationShares: { [bob.uri]: 1 } }, true],
  ['it is the user himself', { account: { id: 'Bob@home.test' } as HomeView['account'] }, true],
  ['the phone can not share places', { activeLocationShares: { [bob.uri]: 1 }, startLocationShare: undefined }, false],
  ['a memo waits to be sent', { activeLocationShares: { [bob.uri]: 1 }, ...recorder({ recordingFile: '/a' }) }, false],
])('without a conversation, the same where %s', (_, change, shows) => {
  expect(rules.showLocationShareButton(view({ ...chat, ...change }))).toBe(shows);
});

test('voice memos are offered where they can be recorded', () => {
  const offered = (change: Partial<HomeView>): boolean => rules.showAudioRecordButton(view({ ...chat, ...change }));
  expect(offered({})).toBe(true);
  expect(offered({ micPermissionGranted: false })).toBe(false);
  expect(offered({ call: {} as Call })).toBe(false);
});

test('another record of the same contact is no other contact', () => {
  expect(rules.isSameContact(bob, { ...bob, uri: 'robert@home.test' })).toBe(true);
  expect(rules.isSameContact(bob, { ...bob, id: 'new' })).toBe(true);
  expect(rules.isSameContact(bob, { ...bob, id: 'carol', uri: 'carol@home.test' })).toBe(false);
  expect(rules.isSameContact(bob, null)).toBe(false);
  expect(rules.isSameContact(null, null)).toBe(true);
});
