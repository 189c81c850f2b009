import { expect, test, vi } from 'vitest';
import type { Contact } from '../src/contacts/contact';
import type { ChatMessage } from '../src/foundation/chatMessage';
import { changeState } from './changeState';
import { type Handset, openTown } from './kit';

const find = (name: string): HTMLElement | null =>
  [...document.querySelectorAll<HTMLElement>('[aria-label]')].findLast(({ ariaLabel }) => ariaLabel === name) ?? null;
const field = (): HTMLInputElement => find('Enter address') as HTMLInputElement;

async function press(name: string): Promise<void> {
  await expect.poll(() => find(name), { message: `"${name}" can be pressed` }).not.toBeNull();
  find(name)!.click();
}

/** As a paste does it: all at once. */
async function enter(text: string): Promise<void> {
  await expect.poll(field).not.toBeNull();
  Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value')!.set!.call(field(), text);
  field().dispatchEvent(new Event('input', { bubbles: true }));
}
const pressEnter = (): boolean => field().dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));

async function atHome(): Promise<{ alice: Handset; people: (name: string) => Contact }> {
  const alice = await (await openTown()).signIn('alice');
  const { nuvra } = alice;
  await expect.poll(() => nuvra.state.contactsLoaded).toBe(true);
  for (const name of ['bob', 'carol'])
    await nuvra.saveContactByUser({ ...nuvra.newContact(`${name}@alpha.test`, name)! });
  const people = (name: string): Contact => nuvra.state.allContacts.find(({ uri }) => uri === `${name}@alpha.test`)!;
  await expect.poll(() => people('carol')).toBeDefined();
  return { alice, people };
}

test('Enter calls the address that was typed, and nobody for a name', async () => {
  const { alice } = await atHome();
  const called = vi.fn(async () => undefined);
  const met = vi.fn(async () => undefined);
  Object.assign(alice.nuvra, { callKeepStartCall: called, callKeepStartConference: met });
  for (const text of ['Ana Lopez', ' ', 'bob', '+31 20 765-43-21', 'https://other.test/conference/garden']) {
    await enter(text);
    pressEnter();
    await enter('');
  }
  for (const mode of ['shareToContacts', 'inviteContacts', 'contactSelectMode']) {
    await changeState(alice.nuvra, { [mode]: true });
    await enter('bob'); // to be picked
    pressEnter();
    await enter('');
    await changeState(alice.nuvra, { [mode]: false });
  }
  const video = { audio: true, video: true };
  expect(called.mock.calls).toEqual([
    ['bob@alpha.test', video],
    ['+31207654321@alpha.test', video],
  ]);
  expect(met.mock.calls).toEqual([['garden@conference.alpha.test', { ...video, participants: [] }]]);
});

test('a link with a telephone number closes the chat, and waits in the field to be called', async () => {
  const { alice, people } = await atHome();
  const { nuvra } = alice;
  nuvra.selectContact(people('bob'));
  await expect.poll(field).toBeNull();
  alice.phone.openLink('tel:+31(0)20-7654321');
  await expect.poll(() => field()?.value).toBe('+310207654321');
  expect(nuvra.state).toMatchObject({ selectedContact: null, externalDialUri: null });

  // Only now does the phone know which country its user lives in.
  await nuvra.setAccountSetting('pstn.replaceLeadingZero', '+31');
  await expect.poll(() => field().value).toBe('+31207654321');
});

test('what is typed or chosen in a chat stays when its contact is stored anew', async () => {
  const { alice, people } = await atHome();
  const { nuvra } = alice;
  nuvra.selectContact(people('bob'));
  await press('Search messages');
  await press('Image');
  await expect.poll(() => find('Image')?.ariaPressed).toBe('true');
  await changeState(nuvra, { selectedContact: { ...people('bob') } });
  expect(find('Image')?.ariaPressed).toBe('true');

  await press('Pinned');
  await expect.poll(() => nuvra.state.pinned).toBe(true);
  nuvra.selectContact(people('carol'));
  await expect.poll(() => nuvra.state.selectedContact?.uri).toBe('carol@alpha.test');
  expect(nuvra.state.pinned).toBe(false);
});

test('picked people go to the Deleted folder, from there for good, and the back button leads back', async () => {
  const { alice, people } = await atHome();
  const { nuvra } = alice;
  nuvra.enterContactSelectMode(people('bob'));
  await expect.poll(() => find('Delete 1')).not.toBeNull();
  alice.phone.pressBack();
  await expect.poll(() => find('Delete 1')).toBeNull();
  expect(alice.phone.view().appState).toBe('active');

  nuvra.enterContactSelectMode(people('bob'));
  await press('Delete 1');
  await expect.poll(() => people('bob').deletedTimestamp).toBeTruthy();
  await press('Deleted');
  await expect.poll(() => find('Deleted')?.ariaSelected).toBe('true');
  alice.phone.pressBack();
  await expect.poll(() => find('Calls')).not.toBeNull();

  await press('Deleted');
  nuvra.enterContactSelectModeAll(['bob@alpha.test']);
  await press('Delete 1');
  await expect.poll(() => document.body.textContent).toContain('Permanently delete 1 contact?');
  await press('Delete');
  await expect.poll(() => people('bob')).toBeUndefined();
});

test('who has no private key on this phone is told, but not while he imports one', async () => {
  const { alice } = await atHome();
  const isTold = (): boolean => document.body.textContent.includes('No private key on this device');
  alice.nuvra.setState({ keyStatus: { existsLocal: false }, keyEscrowChecked: true });
  await expect.poll(isTold).toBe(true);
  alice.nuvra.setState({ showImportPrivateKeyModal: true });
  await expect.poll(isTold).toBe(false);
  alice.nuvra.setState({ showImportPrivateKeyModal: false });
  await expect.poll(isTold).toBe(true);
});

test('two records of one person become one when the user agrees', async () => {
  const { alice, people } = await atHome();
  const both = ['bob@alpha.test', 'carol@alpha.test'];
  alice.nuvra.enterContactSelectModeAll(both);
  await press('Stop selecting');
  await enter('bob');
  alice.nuvra.enterContactSelectModeAll(both);
  await press('Merge 2 contacts');
  await press('Cancel');
  expect(people('bob') && people('carol')).toBeDefined();
  await press('Merge 2 contacts');
  await press('Merge');
  await expect.poll(() => people('bob') && people('carol')).toBeUndefined();
  const { uri, uris } = people('bob') ?? people('carol');
  expect([...new Set([uri, ...uris])].sort()).toEqual(both);
  await expect.poll(() => find('Stop selecting')).toBeNull();
});

test('a tab is there from the moment when it has somebody to show', async () => {
  const { alice } = await atHome();
  const { nuvra } = alice;
  await expect.poll(() => find('Recent')).not.toBeNull();
  await nuvra.saveContactByUser({ uri: 'garden@conference.alpha.test', displayName: 'Garden' });
  await press('Conference');
  const listed = (): string[] =>
    [...document.querySelectorAll('[role="button"]')].map(({ ariaLabel }) => ariaLabel ?? '');
  await expect.poll(listed).not.toContain('bob, bob@alpha.test');
  expect(listed()).toContain('Garden, Conference');
  // Whatever is stored meanwhile, the user stays where he is.
  await nuvra.saveContactByUser({ uri: 'dave@alpha.test', displayName: 'Dave' });
  await expect.poll(() => nuvra.state.allContacts.some(({ name }) => name === 'Dave')).toBe(true);
  expect(find('Conference')!.ariaSelected).toBe('true');
});

test('a chat stays open when the contact search closes for it, however it was opened', async () => {
  const { alice } = await atHome();
  const { nuvra } = alice;
  nuvra.toggleSearchContacts();
  await enter('bob');
  await press('Chat');
  await expect.poll(() => nuvra.state.searchContacts).toBe(false);
  expect(nuvra.state.selectedContact?.uri).toBe('bob@alpha.test');
});

test('a chat opens with all of its messages, also after another one was left with only the pinned ones', async () => {
  const { alice, people } = await atHome();
  const { nuvra } = alice;
  nuvra.selectContact(people('carol'));
  await press('Search messages');
  await press('Pinned');
  await expect.poll(() => nuvra.state.pinned).toBe(true);
  await press('Back');
  await enter('bob');
  await press('Chat');
  await expect.poll(() => nuvra.state.selectedContact?.uri).toBe('bob@alpha.test');
  expect(nuvra.state.pinned).toBe(false);

  await press('Search messages');
  await press('Pinned');
  await expect.poll(() => nuvra.state.pinned).toBe(true);
  nuvra.forwardMessages([{ _id: '1' } as ChatMessage], 'bob@alpha.test');
  await press('Cancel sharing');
  await expect.poll(() => nuvra.state.selectedContact?.uri).toBe('bob@alpha.test');
  expect(nuvra.state).toMatchObject({ pinned: false, searchMessages: false });
});

test('the search in a chat ends with the chat, whoever closes it', async () => {
  const { alice, people } = await atHome();
  const { nuvra } = alice;
  nuvra.selectContact(people('bob'));
  await press('Search messages');
  await expect.poll(() => nuvra.state.searchMessages).toBe(true);
  await nuvra.softDeleteContacts([people('bob').uri]); // as another device does it
  await expect.poll(() => nuvra.state.searchMessages).toBe(false);

  nuvra.selectContact(people('carol'));
  await press('Search messages');
  await expect.poll(() => nuvra.state.searchMessages).toBe(true);
  await changeState(nuvra, { inviteContacts: true });
  await expect.poll(() => nuvra.state.selectedContact?.uri).toBeUndefined();
  expect(nuvra.state.searchMessages).toBe(false);
});

test('the blank that a keyboard puts after a name hides nobody', async () => {
  await atHome();
  for (const text of ['Bob', 'Bob ']) await enter(text);
  await expect.poll(() => find('carol, carol@alpha.test')).toBeNull();
  expect(find('bob, bob@alpha.test')).not.toBeNull();
});

test('the keypad has no keys in the search through messages', async () => {
  const { alice, people } = await atHome();
  await press('Show dialpad');
  await press('5');
  alice.nuvra.selectContact(people('bob'));
  await press('Search messages');
  await expect.poll(() => alice.nuvra.state.searchMessages).toBe(true);
  expect(find('Clear search and close dialpad')).toBeNull();
});

test('people who are picked in a folder are not picked outside of it', async () => {
  const { alice, people } = await atHome();
  const { nuvra } = alice;
  await nuvra.softDeleteContacts([people('bob').uri]);
  await press('Deleted');
  nuvra.enterContactSelectModeAll([people('bob').uri]);
  const all = (): HTMLElement | null => document.querySelector('[aria-label^="All "]'); // with their number
  await expect.poll(all).not.toBeNull();
  all()!.click();
  await expect.poll(() => find('Calls')).not.toBeNull();
  expect(nuvra.state).toMatchObject({ contactSelectMode: false, selectedContacts: [] });
});

test('a call that comes while the Deleted folder is open leads back to the list, with its menu', async () => {
  const { alice, people } = await atHome();
  const { nuvra } = alice;
  await nuvra.softDeleteContacts([people('bob').uri]);
  await press('Deleted');
  await expect.poll(() => find('Menu')).toBeNull();
  nuvra.enterContactSelectModeAll([people('bob').uri]);
  nuvra.changeRoute('/call', 'accept_call');
  await expect.poll(field).toBeNull();
  nuvra.changeRoute('/ready', 'no_more_calls');
  await expect.poll(() => find('Calls')).not.toBeNull();
  expect(find('Menu')).not.toBeNull();
  expect(nuvra.state.contactSelectMode).toBe(false);
});

test('a closed contact search leaves no text that hides people, whoever was chosen before', async () => {
  const { alice } = await atHome();
  await press('bob, bob@alpha.test');
  await press('Back');
  alice.nuvra.setState({ orientation: 'landscape' });
  await press('Search contacts');
  await enter('carol');
  await expect.poll(() => find('bob, bob@alpha.test')).toBeNull();
  await press('Close search');
  await expect.poll(() => find('bob, bob@alpha.test')).not.toBeNull();
  expect(field()).toBeNull();
});

test('picked people can only be deleted where they are picked for that', async () => {
  const { alice, people } = await atHome();
  const { nuvra } = alice;
  nuvra.enterContactSelectMode(people('bob'));
  await expect.poll(() => find('Delete 1')).not.toBeNull();
  nuvra.selectContact(people('carol')); // as a notification does it
  await expect.poll(() => find('Back')).not.toBeNull();
  expect(find('Delete 1')).toBeNull();

  await press('Back');
  await press('Stop selecting');
  await changeState(nuvra, { shareToContacts: true });
  find('bob, bob@alpha.test')!.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  await expect.poll(() => nuvra.state.selectedContacts).toEqual(['bob@alpha.test']);
  expect(find('Delete 1')).toBeNull();
  await changeState(nuvra, { contactSelectMode: true }); // as it is when somebody shares from another app meanwhile
  expect(find('Delete 1')).toBeNull();
});

test('what somebody has picked to delete or to forward is gone when another account signs in', async () => {
  const { alice, people } = await atHome();
  const { nuvra } = alice;
  nuvra.enterContactSelectModeAll([people('bob').uri]);
  await expect.poll(() => nuvra.state.contactSelectMode).toBe(true);
  nuvra.logout();
  await expect.poll(() => alice.nuvra.state.accountId).toBe('');
  expect(alice.nuvra.state).toMatchObject({ contactSelectMode: false, selectedContacts: [] });

  alice.nuvra.forwardMessages([{ _id: '1' } as ChatMessage], 'bob@alpha.test');
  await expect.poll(() => alice.nuvra.state.shareToContacts).toBe(true);
  alice.nuvra.logout();
  await expect.poll(() => alice.nuvra.state.shareToContacts).toBe(false);
  expect(alice.nuvra.state.forwardContent).toEqual([]);
});

test('a question about a deleted contact does not come back after a chat', async () => {
  const { alice, people } = await atHome();
  const { nuvra } = alice;
  const isAsked = (): boolean => document.body.textContent.includes('Delete contact?');
  await nuvra.softDeleteContacts([people('bob').uri]);
  await press('Deleted');
  await press('bob, bob@alpha.test');
  await expect.poll(isAsked).toBe(true);
  nuvra.selectContact(people('carol')); // as a notification does it
  await press('Back');
  await expect.poll(() => find('bob, bob@alpha.test')).not.toBeNull();
  await expect.poll(isAsked).toBe(false);
});
