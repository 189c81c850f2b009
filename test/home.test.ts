import { expect, test } from 'vitest';
import type { Contact } from '../src/contacts/contact';
import type { Nuvra } from '../src/core/Nuvra';
import { barProperties } from '../src/screens/bar/route';
import { homeProperties } from '../src/screens/home/route';
import { addressOf, befriend, openTown, PASSWORD, say } from './kit';

const named = (name: string): HTMLElement | undefined =>
  [...document.querySelectorAll<HTMLElement>('button, [role="menuitem"], [role="tab"]')].findLast(
    ({ ariaLabel }) => ariaLabel === name,
  );

/** One after the other, by the names that a screen reader says. */
async function press(...names: string[]): Promise<void> {
  for (const name of names) {
    await expect.poll(() => named(name), { message: `"${name}" can be pressed` }).toBeDefined();
    named(name)!.click();
  }
}
async function type(field: string, text: string): Promise<void> {
  const find = (): Element | null => document.querySelector(`[placeholder="${field}"]`);
  await expect.poll(find).not.toBeNull();
  Object.getOwnPropertyDescriptor(Object.getPrototypeOf(find()), 'value')!.set!.call(find(), text);
  find()!.dispatchEvent(new Event('input', { bubbles: true }));
}
const reads = async (text: string): Promise<void> => {
  await expect.poll(() => document.body.textContent).toContain(text);
};

/** Done when the chat is on the screen. Its address may stand behind a notice for some seconds. */
async function open(nuvra: Nuvra, name: string): Promise<Contact> {
  const address = `${name}@alpha.test`;
  await nuvra.createChatContact(name);
  await expect.poll(() => nuvra.state.selectedContact?.uri).toBe(address);
  await expect.poll(() => named('Back')).toBeDefined();
  await expect.poll(() => document.querySelector('h1')?.textContent?.toLowerCase()).toContain(name);
  return nuvra.state.selectedContact!;
}

test('the menu leads to every dialog, and out of the account', async () => {
  const alice = await (await openTown()).signIn('alice');
  const dialogs: [submenu: string, entry: string, text: string, leave: string][] = [
    ['Private key...', 'Export private key...', 'Only this code opens it', 'Close'],
    ['Private key...', 'Restore private key...', 'Choose the file with your private key', 'Cancel'],
    ['Private key...', 'Generate private key...', 'takes the place of the present one', 'Cancel'],
    ['Private key...', 'Wipe device...', 'removed from this device, and you are signed out', 'Cancel'],
    ['Storage...', 'Free up space...', 'There are no files on this device', 'Close'],
    ['Storage...', 'Refetch messages...', 'come back from the server', 'Cancel'],
  ];
  for (const [submenu, entry, text, leave] of dialogs) {
    await press('Menu', submenu, entry);
    await reads(text);
    await press(leave);
  }
  await press('Menu', 'Sign out');
  await reads('You are signed in as');
  await press('Sign out');
  await alice.shows('Sign in to continue');
});

test('each export of the private key has a code of its own', async () => {
  await (await openTown()).signIn('alice');
  const code = (): string | undefined => /\d{6}/.exec(document.body.textContent)?.[0];
  await press('Menu', 'Private key...', 'Export private key...');
  await expect.poll(code).toBeDefined();
  const first = code();
  await press('Close', 'Menu', 'Private key...', 'Backup private key...');
  await expect.poll(code).toBeDefined();
  expect(code()).not.toBe(first);
});

test('the menu of a chat is about its contact', async () => {
  const { nuvra } = await (await openTown()).signIn('alice');
  await expect.poll(() => nuvra.state.contactsLoaded).toBe(true);
  const bob = await open(nuvra, 'bob');
  await press('Menu', 'Favorite');
  await expect.poll(() => nuvra.state.favoriteUris).toEqual([bob.uri]);
  await press('Menu');
  await reads('✓ Favorite');
  await press('Close menu');

  const { id } = await open(nuvra, 'echo');
  await press('Menu', 'Delete contact...');
  await expect.poll(() => named('Back')).toBeUndefined();
  expect(nuvra.state.allContacts.find((contact) => contact.id === id)?.deletedTimestamp).toBeTruthy();
});

test('when the search in a chat is closed, nothing of the chat stays hidden', async () => {
  const alice = await (await openTown()).signIn('alice');
  await alice.nuvra.createChatContact('bob');
  await expect.poll(() => alice.nuvra.state.selectedContact).not.toBeNull();
  for (const text of ['Lunch at 12?', 'With soup']) {
    await say(alice, 'bob@alpha.test', text);
    await reads(text);
  }
  const narrow = {
    words: () => type('Search messages', 'lunch'),
    'only pinned': () => press('Pinned'),
    'only links': () => press('Links'),
  };
  for (const [how, begin] of Object.entries(narrow)) {
    await press('Search messages');
    await begin();
    await expect.poll(() => document.body.textContent, { message: how }).not.toContain('With soup');
    await press('Close search');
    await reads('With soup');
  }
});

test('what was begun waits in its own chat, also through a room, and for nobody else', async () => {
  const town = await openTown();
  const [alice, carol] = [await town.signIn('alice'), await town.signIn('carol')];
  const { nuvra } = alice;
  const holds = (text: string, placeholder = 'Type a message...'): Promise<void> =>
    expect.poll(() => document.querySelector('textarea')).toMatchObject({ value: text, placeholder });

  await open(nuvra, 'carol');
  await say(carol, 'alice@alpha.test', 'Tea at 4?');
  const question = (): Element | null => document.querySelector('[role="group"][aria-label^="Message from"]');
  await expect.poll(question).not.toBeNull();
  question()!.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }));
  await press('Reply');
  await type('Reply with...', 'Yes, but');
  await open(nuvra, 'bob');
  await holds('');
  await type('Type a message...', 'Hi');
  void nuvra.callKeepStartConference('tea@conference.alpha.test', { audio: true, video: false });
  await expect.poll(() => nuvra.currentRoute).toBe('/conference');
  nuvra.goBackToHomeFromConference();
  await open(nuvra, 'carol');
  await holds('Yes, but', 'Reply with...');
  await press('Send');
  await reads('Yes, but');
  await open(nuvra, 'carol');
  await holds('');
  await open(nuvra, 'bob');
  await holds('Hi');

  await nuvra.switchAccount(addressOf('mallory'), PASSWORD);
  await alice.registered();
  await open(alice.nuvra, 'bob');
  await holds('');
});

test('the bell keeps callers away, and says so', async () => {
  const alice = await (await openTown()).signIn('alice');
  await press('Do not disturb');
  await expect.poll(() => named('Do not disturb')?.getAttribute('aria-pressed')).toBe('true');
  expect(alice.nuvra.state.accountSetting['privacy']).toMatchObject({ dnd: true });
});

test('a contact search takes the place of the bell only where it has a button of its own', async () => {
  const { nuvra } = await (await openTown()).signIn('alice');
  nuvra.toggleSearchContacts(); // as a scanned code does it
  await expect.poll(() => nuvra.state.searchContacts).toBe(true);
  expect(named('Do not disturb')).toBeDefined();
  nuvra.setState({ orientation: 'landscape' });
  await expect.poll(() => named('Do not disturb')).toBeUndefined();
  await press('Close search');
  await expect.poll(() => named('Do not disturb')).toBeDefined();
});

test('what is asked about a contact is not asked about anything else once the chat closes', async () => {
  const alice = await (await openTown()).signIn('alice');
  const { nuvra } = alice;
  await nuvra.createChatContact('bob');
  await expect.poll(() => nuvra.state.selectedContact).not.toBeNull();
  await say(alice, 'bob@alpha.test', 'Lunch at 12?');
  await reads('Lunch at 12?');
  await press('Menu', 'Delete messages...');
  await reads('Delete messages');
  nuvra.selectContact(null); // another device has deleted the contact
  await expect.poll(() => named('Back')).toBeUndefined();
  await expect.poll(() => named('Cancel')).toBeUndefined();
  expect(document.body.textContent).not.toContain('you are signed out');
});

test("the account is edited with what is known of it, also where the user's own contact knows less", async () => {
  const { nuvra } = await (await openTown()).signIn('alice');
  await expect.poll(() => nuvra.state.contactsLoaded).toBe(true);
  await nuvra.createChatContact('alice');
  await expect.poll(() => nuvra.state.displayName).toBe('Alice');
  await expect.poll(() => named('Back')).toBeDefined();
  const editTarget = { ...nuvra.state.selectedContact!, name: '', email: '' };
  nuvra.navigationBarRef.current!.openContactEditor({ editTarget });
  await reads('My Tesmo account');
  const values = [...document.querySelectorAll('input')].map(({ value }) => value);
  expect(values).toContain('Alice');
});

test('the bar and the home screen are only drawn anew for what has changed', async () => {
  const { nuvra } = await (await openTown()).signIn('alice');
  await nuvra.createChatContact('bob');
  await expect.poll(() => nuvra.state.selectedContact).not.toBeNull();
  const properties = (): Record<string, unknown> => ({ ...barProperties(nuvra), ...homeProperties(nuvra) });
  const [before, now] = [properties(), properties()];
  expect(Object.keys(now).filter((name) => now[name] !== before[name])).toEqual([]);
});

test('a menu closes when a notification opens the chat of somebody else', async () => {
  const { nuvra } = await (await openTown()).signIn('alice');
  await open(nuvra, 'bob');
  await press('Menu');
  await reads('Delete contact...');
  await open(nuvra, 'echo');
  await expect.poll(() => document.body.textContent).not.toContain('Delete contact...');
  expect(nuvra.state.allContacts.filter(({ deletedTimestamp }) => deletedTimestamp)).toEqual([]);
});

test('what is shared may go to anybody, whatever the list has shown before', async () => {
  const alice = await (await openTown()).signIn('alice');
  await befriend(alice, 'bob');
  await reads('bob@alpha.test');
  await press('Calls');
  await reads('No calls yet');
  await alice.phone.shareIntoApp({ text: 'Look at this' });
  await reads('bob@alpha.test');
});
