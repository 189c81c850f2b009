import { afterEach, expect, type Mock, test, vi } from 'vitest';
import type { GivenFile } from '../../../phone/questions';
import { type DrawnChat, drawChat, person, text } from '../../../test/chatOnPhone';
import type { ChatMessage } from '../../foundation/chatMessage';
import type { Asset } from '../../platform/pickers';
import { phone } from '../../platform/phone';
import type { ChatBoxProps } from './ChatBoxProps';

let chat: DrawnChat;
afterEach(() => chat.leave());

const photos: GivenFile[] = ['one.jpg', 'two.jpg'].map((name) => ({
  name,
  type: 'image/jpeg',
  content: new Uint8Array(3),
}));

const file2ChatMessage: ChatBoxProps['file2ChatMessage'] = async (item, address = '') => {
  const { fileName: filename, preview, uri: path } = item as Asset & { preview: boolean };
  const metadata = { transfer_id: filename, filename, path, preview, receiver: { uri: address } };
  return { ...text(2), _id: filename, key: filename, text: 'Photo', image: path, metadata };
};

/** What leaves, in the order in which it is handed over: captions by their words, files by their names. */
function outbox(isKept: (message: ChatMessage) => boolean = () => true): Pick<ChatBoxProps, 'sendMessage'> & {
  sent: string[];
} {
  const sent: string[] = [];
  return {
    sent,
    async sendMessage(address, message) {
      const { filename, fullSize, messageId, value } = message.metadata;
      sent.push(
        filename ? `${filename} to ${address}${fullSize ? ' in full size' : ''}` : `${messageId}: ${String(value)}`,
      );
      return isKept(message);
    },
  };
}

type Home = Record<'contactStartShare' | 'contactStopShare' | 'postSystemNotification', Mock>;
const home = (): Home => ({ contactStartShare: vi.fn(), contactStopShare: vi.fn(), postSystemNotification: vi.fn() });

async function pick(files: GivenFile[] | null): Promise<void> {
  const { answer, whenAsked } = chat.phone.controls;
  await chat.press('Attach photos or videos');
  expect(chat.text()).toContain('Processing content...');
  await chat.settle(async () => answer(await whenAsked('library'), files));
  await expect.poll(() => chat.settle(() => undefined).then(() => chat.screen.state.gettingSharedAsset)).toBe(false);
}

test('picked photos wait for a caption, and leave with it in the order in which they were picked', async () => {
  const { sendMessage, sent } = outbox();
  const owner = home();
  chat = await drawChat({ contactMessages: [text(1)], file2ChatMessage, sendMessage, ...owner });
  await pick(photos);
  expect(chat.find('Picture 2')).not.toBeNull();
  expect(chat.text()).not.toContain('Text 1');
  expect(owner.contactStopShare).not.toHaveBeenCalled();

  await chat.press('Full size (2 images)');
  await chat.type('Message', ' At the sea ');
  await chat.press('Send');
  expect(sent).toEqual([
    'one.jpg: At the sea',
    'one.jpg to bob@alpha.test in full size',
    'two.jpg: At the sea',
    'two.jpg to bob@alpha.test in full size',
  ]);
  expect(chat.text()).toContain('Text 1');
  expect(chat.screen.state).toMatchObject({ text: '', sharingMessages: [], placeholder: 'Type a message...' });
  expect(owner.contactStopShare).toHaveBeenCalled();
});

test('a photo that the phone could not keep goes on waiting, and the user hears of it', async () => {
  const { sendMessage } = outbox(({ metadata }) => metadata.filename !== 'one.jpg');
  const owner = home();
  chat = await drawChat({ file2ChatMessage, sendMessage, ...owner });
  await pick(photos);
  await chat.press('Send');
  expect(chat.screen.state.sharingMessages.map(({ _id }) => _id)).toEqual(['one.jpg']);
  expect(owner.postSystemNotification).toHaveBeenCalledWith('The file could not be sent');
});

test('the user hears of a photo for which the phone has no room', async () => {
  const owner = home();
  chat = await drawChat({ file2ChatMessage, ...owner });
  vi.spyOn(phone.pickers, 'library').mockRejectedValue(new Error('The disk is full'));
  await chat.press('Attach photos or videos');
  await expect.poll(() => owner.postSystemNotification).toHaveBeenCalledWith('The file could not be sent');
  expect(owner.contactStopShare).toHaveBeenCalled();
});

test('what is thrown away leaves nothing behind', async () => {
  const owner = home();
  chat = await drawChat({ contactMessages: [text(1)], file2ChatMessage, ...owner });
  await pick(photos);
  const paths = chat.screen.state.sharingAssets.map(({ uri }) => uri);
  await chat.press('Discard files');
  expect(chat.text()).toContain('Text 1');
  expect(owner.contactStopShare).toHaveBeenCalled();
  await expect.poll(() => Promise.all(paths.map(phone.files.exists))).toEqual([false, false]);
});

test('photos that a call interrupts wait in their chat, and those that are left for another one are thrown away', async () => {
  const lookElsewhere = async (): Promise<void> => {
    await chat.change({ selectedContact: person('carol') });
    await chat.change({ selectedContact: person('bob') });
  };
  chat = await drawChat({ file2ChatMessage });
  await pick(photos);
  const paths = chat.screen.state.sharingAssets.map(({ uri }) => uri);
  await chat.change({ call: {} as never });
  await lookElsewhere();
  expect(chat.find('Picture 2')).not.toBeNull();
  await chat.change({ call: null });
  await lookElsewhere();
  expect(chat.find('Picture 2')).toBeNull();
  await expect.poll(() => Promise.all(paths.map(phone.files.exists))).toEqual([false, false]);
});

/** Until the test lets the phone have the first one. */
async function sendSlowly(): Promise<{ sent: string[]; keepFirst(): Promise<void> }> {
  const waiting: ((isKept: boolean) => void)[] = [];
  const { sendMessage, sent } = outbox();
  chat = await drawChat({
    contactMessages: [text(1)],
    file2ChatMessage,
    async sendMessage(...message) {
      const isKept = await sendMessage(...message);
      return message[1].metadata.filename === 'one.jpg' ? new Promise((keep) => waiting.push(keep)) : isKept;
    },
  });
  await pick(photos);
  await chat.press('Send');
  return { sent, keepFirst: () => chat.settle(() => waiting[0]!(true)) };
}

test('photos that are sent together do not wait for each other', async () => {
  const { keepFirst, sent } = await sendSlowly();
  expect(sent).toEqual(['one.jpg to bob@alpha.test', 'two.jpg to bob@alpha.test']);
  await keepFirst();
  expect(chat.text()).toContain('Text 1');
});

test('what is written while photos are on their way stays', async () => {
  const { keepFirst, sent } = await sendSlowly();
  await chat.type('Message', 'And then?');
  await keepFirst();
  expect(sent).toHaveLength(2);
  expect(chat.screen.state).toMatchObject({ text: 'And then?', sharingMessages: [] });
});

test("photos for one person don't hold up or uncover those for another", async () => {
  chat = await drawChat({ file2ChatMessage });
  const { answer, whenAsked } = chat.phone.controls;
  await chat.press('Attach photos or videos');
  await chat.change({ selectedContact: person('carol') });
  await chat.press('Attach photos or videos');
  await chat.settle(async () => answer(await whenAsked('library'), photos));
  await chat.settle(() => new Promise((later) => setTimeout(later, 50)));
  expect(chat.text()).toContain('Processing content...');
  await chat.settle(async () => answer(await whenAsked('library'), photos));
  await chat.waitFor('Full size (2 images)');
});

test('a chat that is left while photos wait gives the home screen its buttons back', async () => {
  const owner = home();
  chat = await drawChat({ file2ChatMessage, ...owner });
  await pick(photos);
  await chat.leave();
  expect(owner.contactStopShare).toHaveBeenCalled();
});

/** All the ways in which nothing comes of it. */
test.each<[string, Partial<ChatBoxProps>, (chat: DrawnChat) => Promise<void>]>([
  ['the library is closed', {}, () => pick(null)],
  ['a photo can not be read', { file2ChatMessage: () => Promise.reject(new Error('Broken')) }, () => pick(photos)],
  [
    'the camera may not be used',
    { requestCameraPermission: async () => false },
    ({ press }) => press('Take a photo or video'),
  ],
  [
    'somebody else is written to by now',
    { file2ChatMessage },
    async ({ change, press, phone, settle }) => {
      await press('Attach photos or videos');
      const question = await phone.controls.whenAsked('library');
      await change({ selectedContact: person('carol') });
      await change({ contactMessages: [text(1)] });
      expect(chat.text()).not.toContain('Processing content...');
      await settle(() => phone.controls.answer(question, photos));
    },
  ],
])('when %s, the conversation is back at once', async (_, props, happen) => {
  const owner = home();
  chat = await drawChat({ contactMessages: [text(1)], ...owner, ...props });
  await happen(chat);
  await expect.poll(() => owner.contactStopShare.mock.calls.length).toBe(1);
  await chat.settle(() => undefined);
  expect(chat.screen.state).toMatchObject({ gettingSharedAsset: false, sharingMessages: [] });
  expect(chat.text()).toContain('Text 1');
});
