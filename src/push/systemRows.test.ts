import { expect, test } from 'vitest';
import type { DndBypassStatus } from '../platform/modules';
import { androidRows, iosRows, type SystemRow } from './systemRows';

const ADDRESS = 'alice@alpha.test';
/** Everybody may pass who is marked, and nobody is yet. */
const plain: DndBypassStatus = {
  supported: true,
  channelBypassDnd: false,
  conversationSenders: 'priority',
  conversationChannelExists: true,
  priorityConversation: false,
  callSenders: 'starred',
  contactsPermission: true,
  contactFound: true,
  contactStarred: false,
  policyAccess: true,
};
const brief = ({ actions, label, level, text }: SystemRow): string =>
  `${label} ${level}: ${text.slice(0, 34)} [${actions.join(', ')}]`;

test.each<[string, Partial<DndBypassStatus>, 'bypass' | 'default', string[]]>([
  [
    'nobody marked yet',
    {},
    'bypass',
    [
      'Messages warn: Not marked Priority. Allow them th [allow, open conversation]',
      'Calls warn: Open the contact card and star it. [open card]',
    ],
  ],
  [
    'nobody marked, and no wish to',
    {},
    'default',
    [
      'Messages warn: Not marked Priority. Long-press on [open conversation]',
      'Calls warn: Open the contact card and star it. [open card]',
    ],
  ],
  [
    'a starred friend',
    { contactStarred: true, priorityConversation: true },
    'bypass',
    ['Messages ok: Will bypass. []', 'Calls ok: Will bypass, because this contact  [open card]'],
  ],
  [
    'an old phone that lets nobody call',
    { supported: false, callSenders: 'none' },
    'default',
    [
      'Messages info: Per-conversation priority needs An []',
      'Calls warn: Modes › Do Not Disturb › People ›  [open card]',
    ],
  ],
  [
    'a stranger to the phone book',
    { conversationChannelExists: false, contactFound: false },
    'bypass',
    [
      'Messages warn: Not set up yet. Allow them through [allow]',
      'Calls warn: No contact card lists alice@alpha. [open contacts]',
    ],
  ],
  [
    'an app without access',
    { conversationSenders: 'anyone', callSenders: 'anyone', contactsPermission: false, policyAccess: false },
    'bypass',
    [
      'Messages ok: Will bypass. []',
      'Calls ok: Will bypass. []',
      'Bypass not applied warn: Tesmo needs Do Not Disturb access  [grant access]',
    ],
  ],
])('Android tells of %s', (_, status, mode, rows) => {
  expect(androidRows({ ...plain, ...status }, mode, ADDRESS).map(brief)).toEqual(rows);
});

test('iOS names the first thing that keeps somebody silent, and where Focus is set', () => {
  const settings = { timeSensitive: 'disabled', permission: 'denied' } as const;
  expect(iosRows({ status: 'missing' }, settings, ADDRESS).map(({ label }) => label)).toEqual([
    'Contact card',
    'Time Sensitive notifications',
    'Messages',
    'Calls',
  ]);
  expect(iosRows({ status: 'found' }, null, ADDRESS).map(({ label }) => label)).toEqual(['Messages', 'Calls']);
});
