import { expect, test } from 'vitest';
import { changeState } from '../../../test/changeState';
import { offlineAccount } from '../../../test/offlineAccount';
import type { ChatMessage } from '../../foundation/chatMessage';

const ROOM = 'tea@conference.alpha.test';

test('who scrolls up reads all that was ever said there, page by page, and each text once', async () => {
  const { nuvra } = await offlineAccount();
  const { RoomChat } = await import('./RoomChat'); // of this run
  await changeState(nuvra, { contactsLoaded: true, messageLimit: 2 });
  for (const second of [1, 2, 3, 4, 5]) {
    const said = { _id: `m${second}`, text: `${second}`, createdAt: new Date(1000 * second), metadata: {}, user: {} };
    await nuvra.saveConferenceMessage(ROOM, said as ChatMessage);
  }
  const chat = new RoomChat(ROOM, nuvra, () => undefined);
  const read = (): string[] => chat.messages.map(({ text }) => text!.split(' ')[0]!);
  await chat.load();
  expect(read()).toEqual(['5', '4']);
  chat.note('Bob joined'); // which moves what was said before to later pages
  await chat.loadEarlier();
  expect(read().slice(0, 4)).toEqual(['Bob', '5', '4', '3']);
  while (chat.earlier === 'stored') await chat.loadEarlier();
  expect(read()).toEqual(['Bob', '5', '4', '3', '2', '1']);
});
