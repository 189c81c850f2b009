import { Image } from 'react-native';
import { afterEach, expect, test, vi } from 'vitest';
import { type DrawnChat, drawChat, text } from '../../../test/chatOnPhone';
import type { ChatMessage } from '../../foundation/chatMessage';
import { FILE } from '../../foundation/contentTypes';
import { phone } from '../../platform/phone';
import { ratioOf } from './pictureRatios';

let chat: DrawnChat;
afterEach(() => chat.leave());

const SEEN = 'data:image/png;base64,iVBORw0KGgo=';
const photo = (number: number, more: Partial<ChatMessage> = {}): ChatMessage =>
  text(number, {
    text: 'Photo',
    contentType: FILE,
    direction: 'outgoing',
    image: SEEN,
    metadata: { filename: `${number}.jpg`, transfer_id: `m${number}`, local_url: `/documents/${number}.jpg` },
    ...more,
  });

test('what is ticked in one burst is not touched by the menu of another', async () => {
  const deleteMessage = vi.fn(async () => undefined);
  const older = [photo(3), photo(2)];
  const newer = [photo(8), photo(7), photo(6)];
  chat = await drawChat({ contactMessages: [...newer, text(5), ...older], deleteMessage });
  await chat.press('Select picture 2'); // the first that is found: the older burst's
  expect(chat.screen.state.selectedImages).toEqual(['m3']);
  await chat.settle(() => chat.screen.onLongMessagePress(newer[2]!));
  expect(chat.screen.state.messageMenu!.options).toContain('Delete all (3 images)');
  await chat.settle(() => chat.screen._askToDelete(newer[2]!));
  await chat.press('Delete message');
  expect(deleteMessage.mock.calls.map(([id]: unknown[]) => id)).toEqual(['m6', 'm7', 'm8']);
});

test('the pictures of a burst are passed on in their order', async () => {
  const forwardMessagesFunc = vi.fn();
  const burst = [photo(8), photo(7), photo(6)];
  chat = await drawChat({ contactMessages: burst, forwardMessagesFunc });
  await chat.settle(() => chat.screen._forward(photo(6))); // the oldest stands for all
  const [[passedOn]] = forwardMessagesFunc.mock.calls as [[ChatMessage[]]];
  expect(passedOn.map(({ _id }) => _id)).toEqual(['m6', 'm7', 'm8']);
});

test.each([
  [{ width: 1, height: 1_000_000 }, 0.05],
  [{ width: 300, height: 400 }, 0.75],
  [{ width: -1, height: Number.NaN }, 1],
])('a picture said to measure %o does not tear the chat apart', (metadata, ratio) =>
  expect(ratioOf(photo(1, { metadata }), undefined)).toBe(ratio),
);

test('what is measured while the list moves waits until it rests, and is told once', async () => {
  const updateFileTransferMetadata = vi.fn(async () => undefined);
  const message = photo(2);
  chat = await drawChat({ contactMessages: [message], updateFileTransferMetadata });
  const ratios = (): unknown => [...chat.screen.state.imageAspectRatios];
  await chat.settle(() => {
    chat.screen.onScroll(10);
    chat.screen.recordImageAspect(message, { width: 400, height: 200 });
  });
  expect(ratios()).toEqual([]);
  await expect.poll(() => chat.settle(() => undefined).then(ratios)).toEqual([['m2', 2]]);
  await chat.settle(() => chat.screen.recordImageAspect(message, { width: 400, height: 200 }));
  expect(updateFileTransferMetadata.mock.calls).toEqual([
    [message.metadata, 'dimensions', { width: 400, height: 200 }],
  ]);
});

test('a video without a still is tried once, and after the one before it', async () => {
  const videos = [4, 2].map((number) => photo(number, { image: null, video: `/documents/${number}.mp4` }));
  chat = await drawChat({ contactMessages: [text(1)] });
  const running: string[] = [];
  const extract = vi.spyOn(phone.modules.ThumbnailServiceModule!, 'extract').mockImplementation(async (url) => {
    running.push(url);
    await new Promise((later) => setTimeout(later, 5));
    expect(running).toEqual([url]);
    running.pop();
    throw new Error('No film');
  });
  const see = (): Promise<void> => chat.settle(() => chat.screen.onViewableItemsChanged(videos));
  await see();
  await see();
  await expect.poll(() => extract.mock.calls.length).toBe(2);
  await see();
  expect(extract).toHaveBeenCalledTimes(2);
});

test('in the gallery, only what it lists is deleted, and only there', async () => {
  const deleteFiles = vi.fn(async () => undefined);
  const contactMessages = [photo(6), photo(4), photo(2)];
  const gallery = { contactMessages, messagesCategoryFilter: 'image' as const, searchMessages: true };
  chat = await drawChat({ ...gallery, deleteFiles });
  await chat.press('Select picture 1');
  await chat.press('Select picture 2');
  await chat.press('Picture 3');
  expect(chat.find('Delete (3)')).not.toBeNull();
  await chat.change({ contactMessages: contactMessages.slice(1) });
  await chat.press('Delete (2)');
  expect(chat.text()).toContain('Delete 2 images?');
  await chat.press('Delete');
  expect(deleteFiles).toHaveBeenCalledWith('bob@alpha.test', ['m4', 'm2'], false);
  expect(chat.find('Delete (2)')).toBeNull();
});

test('a picture that was turned full screen is turned on the other side, once it is closed', async () => {
  vi.spyOn(Image, 'getSize').mockImplementation(() => undefined);
  const sendMessage = vi.fn(async (_address: string, _message: ChatMessage) => true);
  const setFullScreen = vi.fn();
  const metadata = { ...photo(2).metadata, rotation: 90, receiver: { uri: 'bob@alpha.test' } };
  chat = await drawChat({ contactMessages: [photo(2, { metadata })], sendMessage, setFullScreen });
  await chat.press('Full screen');
  await chat.press('Close picture');
  expect(sendMessage).not.toHaveBeenCalled();
  await chat.press('Full screen');
  await chat.press('Turn picture');
  await chat.press('Close picture');
  expect(sendMessage.mock.calls[0]![1].metadata).toMatchObject({ action: 'rotation', messageId: 'm2', value: 180 });
  expect(setFullScreen.mock.calls).toEqual([[true], [false], [true], [false]]);
});

test('a picture whose file has gone is fetched from its viewer, and seen there as soon as it has come', async () => {
  const downloadFile = vi.fn(async () => undefined);
  const gone = '/documents/gone.jpg';
  const message = photo(2, { image: gone, metadata: { ...photo(2).metadata, url: 'https://alpha.test/gone.jpg' } });
  chat = await drawChat({ contactMessages: [message], downloadFile });
  await chat.press('Full screen');
  await chat.waitFor('File not available');
  const fetch = [...document.querySelectorAll<HTMLElement>('[role=button]')].find((one) =>
    one.textContent.includes('Download from server'),
  )!;
  await chat.settle(() => fetch.click());
  expect(chat.text()).toContain('Downloading…');
  expect(downloadFile).toHaveBeenCalledWith(message.metadata, true);
  await chat.change({ transferProgress: { m2: { stage: 'download', progress: 50 } } });
  await phone.files.writeText(gone, 'the picture');
  await chat.change({ transferProgress: {} });
  await expect.poll(() => chat.text()).not.toContain('File not available');
});
