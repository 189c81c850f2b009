import { afterEach, expect, test, vi } from 'vitest';
import { type Drawn, drawOnPhone } from '../../test/drawOnPhone';
import { memoryPhone } from '../../test/memoryPhone';
import type { Contact } from '../contacts/contact';
import { DoNotDisturbModal } from './DoNotDisturbModal';

const alice = {
  uri: 'alice@alpha.test',
  name: 'Alice Marchetti',
  organization: '',
  email: '',
  tags: ['Favorite', 'muted', ' BypassDND '],
} as unknown as Contact;
const saveContactByUser = vi.fn(async () => undefined);
const refreshAddressBook = vi.fn(async () => undefined);
let screen: Drawn;
afterEach(async () => {
  await screen.leave();
  vi.clearAllMocks();
});

const open = async (phone = memoryPhone('bob', { permissions: 'granted', phoneBook: [] })): Promise<void> => {
  const of = { uri: alice.uri, displayName: alice.name, selectedContact: alice };
  const dialog = { ...of, close: vi.fn(), saveContactByUser, refreshAddressBook };
  screen = await drawOnPhone(<DoNotDisturbModal show {...dialog} />, phone);
};

test('a choice changes the marks of the contact, and the phone follows', async () => {
  await open();
  expect(screen.text()).toContain('Rings even with the bell off.');
  await screen.press('Bypass DND');
  expect(saveContactByUser).not.toHaveBeenCalled();
  screen.phone.controls.setDoNotDisturb({ isAppTrusted: true });
  screen.phone.controls.preferConversation(alice.uri, true);
  await screen.press('Mute');
  const [form] = saveContactByUser.mock.calls[0] as unknown as [{ tags: string[] }];
  expect(form.tags).toEqual(['favorite', 'muted']);
  await expect
    .poll(() => screen.phone.controls.view().conversations)
    .toMatchObject([{ address: alice.uri, isPriority: false }]);
});

test('the rows are read again when the user comes back from the settings', async () => {
  await open();
  await screen.waitFor('Bypass not applied');
  await screen.press('Grant Do Not Disturb access');
  await screen.settle(() => screen.phone.controls.setDoNotDisturb({ isAppTrusted: true }));
  expect(screen.text()).toContain('Bypass not applied');
  await screen.settle(() => screen.phone.controls.openApp());
  await expect.poll(screen.text).not.toContain('Bypass not applied');
});

test('on an iPhone, somebody without a card can be added by name and address', async () => {
  await open(memoryPhone('bob', { os: 'ios', permissions: 'granted', phoneBook: [] }));
  await screen.waitFor('No card in Contacts lists alice@alpha.test');
  await screen.press('Add to Contacts');
  expect(screen.phone.controls.view().cards?.page).toMatchObject({
    kind: 'form',
    card: { givenName: 'Alice', familyName: 'Marchetti', emailAddresses: [{ label: 'other', email: alice.uri }] },
  });
});
