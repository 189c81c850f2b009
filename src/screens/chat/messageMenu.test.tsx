import { afterEach, expect, test, vi } from 'vitest';
import { type DrawnChat, drawChat, person, text } from '../../../test/chatOnPhone';
import type { ChatMessage } from '../../foundation/chatMessage';
import { phone } from '../../platform/phone';
import type { ChatBoxProps } from './ChatBoxProps';

let chat: DrawnChat;
afterEach(() => chat.leave());

/** Which of the owner's operations a message led to. */
function owner(): { called: string[]; operations: Partial<ChatBoxProps> } {
  const called: string[] = [];
  const note = (name: string) => async () => void called.push(name);
  const names = [
    'downloadFile',
    'decryptFunc',
    'openCallTrace',
    'pinMessage',
    'reSendMessage',
    'postSystemNotification',
  ];
  const operations = Object.fromEntries(names.map((name) => [name, note(name)]));
  const sendMessage = async (): Promise<boolean> => called.push('sendMessage') > 0;
  return { called, operations: { ...operations, sendMessage } };
}

const HERE = '/documents/plan.pdf';
const url = 'https://alpha.test/plan.pdf';

test.each<[string, ChatMessage['metadata'], string | null]>([
  ['waits on the server', { url }, 'downloadFile'],
  ['never left', { path: '/caches/plan.pdf', receiver: { uri: 'bob@alpha.test' } }, 'sendMessage'],
  ['is still sealed', { url, local_url: `${HERE}.asc` }, 'decryptFunc'],
  ['is gone from here', { url, local_url: '/documents/gone.pdf' }, 'downloadFile'],
  ['is gone from here, and was sent', { url, local_url: '/documents/gone.pdf', path: '/caches/gone.pdf' }, null],
  ["names somebody else's file", { url, local_url: '/caches/secret.pdf' }, 'downloadFile'],
  ['belongs to a call', { trace: { callid: '1' } }, 'openCallTrace'],
  ['waits to be sent', { preview: true }, null],
])('a tap on a file that %s', async (_, metadata, expected) => {
  const { called, operations } = owner();
  chat = await drawChat(operations);
  for (const path of [`${HERE}.asc`, '/caches/secret.pdf']) await phone.files.writeText(path, 'sealed');
  const message = { ...text(1), metadata: { filename: 'plan.pdf', ...metadata } };
  await chat.settle(() => chat.screen.onMessagePress(message));
  await chat.settle(() => phone.files.exists(HERE)); // the phone answers in the order in which it is asked
  expect(called).toEqual(expected ? [expected] : []);
  expect(chat.screen.state.messageMenu).toBeNull();
});

test('a file on the phone opens, and what nothing opens says so', async () => {
  const { called, operations } = owner();
  chat = await drawChat(operations);
  const press = async (name: string): Promise<void> => {
    await phone.files.writeText(`/documents/${name}`, 'content');
    const metadata = { filename: name, local_url: `/documents/${name}` };
    await chat.settle(() => chat.screen.onMessagePress({ ...text(1), metadata }));
  };
  await press('plan.txt');
  expect((await chat.phone.controls.whenAsked('viewer')).asked).toMatchObject({ name: 'plan.txt', withChooser: true });
  await press('plan.xyz');
  await expect.poll(() => called).toEqual(['postSystemNotification']);
});

test('the menu opens on a text, does what is chosen, and forgets that it was unfolded', async () => {
  const { called, operations } = owner();
  chat = await drawChat({ contactMessages: [text(2)], ...operations });
  await chat.press('Your message');
  await chat.press('More actions');
  await chat.press('Pin');
  expect(called).toEqual(['pinMessage']);
  await chat.press('Your message');
  expect(chat.find('Pin')).toBeNull();
  await chat.press('Copy');
  expect(chat.phone.controls.view().clipboard).toBe('Text 2');
  expect(chat.screen.state).toMatchObject({ messageMenu: null });
});

test('an answer to something found ends the search, and where nobody can write there is none', async () => {
  const toggleSearchMessages = vi.fn(() => void chat.change({ searchMessages: false }));
  chat = await drawChat({ contactMessages: [text(2)], searchMessages: true, toggleSearchMessages });
  expect(chat.find('Message')).toBeNull();
  await chat.press('Your message');
  await chat.press('Reply');
  expect(['Message', 'Cancel reply'].every(chat.find)).toBe(true);

  await chat.change({ selectedContact: person('+31201234567') });
  await chat.change({ contactMessages: [text(4)] });
  await chat.press('Your message');
  expect(chat.find('Reply')).toBeNull();
});

test('what the other side takes back while its menu is open can still be passed on', async () => {
  const forwardMessagesFunc = vi.fn();
  chat = await drawChat({ contactMessages: [text(2)], forwardMessagesFunc });
  await chat.press('Your message');
  await chat.change({ contactMessages: [] });
  await chat.press('Forward');
  expect(forwardMessagesFunc.mock.calls).toEqual([[[text(2)], 'bob@alpha.test']]);
});

test('HTML that is only a picture can be deleted like any message', async () => {
  const picture = { ...text(1), contentType: 'text/html', text: '', html: '<img src="https://example.org/a.png">' };
  chat = await drawChat({ contactMessages: [picture] });
  await chat.settle(() => chat.screen.onLongMessagePress(picture));
  await chat.press('More actions');
  expect(chat.find('Delete')).not.toBeNull();
});

test('what failed can be sent again or deleted at once, and takes no reactions', async () => {
  chat = await drawChat({ contactMessages: [{ ...text(2), failed: true }] });
  await chat.press('Your message');
  expect(['Copy', 'Delete', 'Resend', 'Forward'].every(chat.find)).toBe(true);
  expect(['Pin', 'React with 👍'].some(chat.find)).toBe(false);
});

test('a menu without anything at hand is unfolded at once', async () => {
  const file = { ...text(2), metadata: { filename: 'plan.pdf', local_url: HERE } };
  chat = await drawChat({ contactMessages: [file], orderBy: 'size' });
  await chat.settle(() => chat.screen.onLongMessagePress(file));
  expect(['Open', 'Delete', 'Pin', 'Cancel'].every(chat.find)).toBe(true);
  expect(chat.find('More actions')).toBeNull();
});

const REMOTELY = 'Also delete those sent for Bob';

test('a deletion goes as far as the user may and wants, and is asked for anew each time', async () => {
  const deleteMessage = vi.fn(async () => undefined);
  const contactMessages = [text(2), { ...text(1), user: { name: 'Bob' } }];
  chat = await drawChat({ contactMessages, selectedContact: person('bob', { name: 'Bob' }), deleteMessage });
  const ask = async (message: string): Promise<void> => {
    await chat.press(message);
    await chat.press('More actions');
    await chat.press('Delete');
  };
  await ask('Your message');
  expect(chat.text()).toContain('Are you sure you want to delete 1 message?');
  await chat.press('Delete conversation for this day');
  await chat.press('Delete message');
  await ask('Your message');
  await chat.press(REMOTELY);
  await chat.press('Delete message');
  await ask('Message from Bob');
  expect(chat.find(REMOTELY)).toBeNull();
  await chat.press('Delete message');
  const reason = 'user:delete-bubble';
  expect(deleteMessage.mock.calls).toEqual([
    ['m2', 'bob@alpha.test', true, true, reason],
    ['m2', 'bob@alpha.test', false, false, reason],
    ['m1', 'bob@alpha.test', false, false, reason],
  ]);
});
