import { afterEach, beforeEach, expect, test } from 'vitest';
import { memoryPhone } from '../../test/memoryPhone';
import { type OpenApp, openApp } from '../../test/openApp';
import type { ChatMessage } from '../foundation/chatMessage';
import { FILE } from '../foundation/contentTypes';
import { Emitter } from '../nuvrartc/Emitter';
import type { ConferenceCall, MessageEvents } from '../nuvrartc/types';

const OWN = 'alice@alpha.test';
const ROOM = 'tea@conference.alpha.test';
let app: OpenApp;

beforeEach(async () => {
  app = await openApp(memoryPhone('alice'));
  app.nuvra.setState({ accountId: OWN });
});
afterEach(() => app.close());

const said = (more: Partial<ChatMessage>): ChatMessage =>
  ({ _id: 'm1', text: 'hello', createdAt: new Date(5999), metadata: {}, user: {}, ...more }) as ChatMessage;

const rows = async (): Promise<Record<string, unknown>[]> => {
  const { rows: found } = await app.nuvra.ExecuteQuery('select * from messages order by msg_id');
  return Array.from({ length: found.length }, (_, place) => found.item(place));
};

test.each([
  [
    { received: true, user: { _id: 'bob@alpha.test' } },
    { from_uri: ROOM, to_uri: OWN, sender: 'bob@alpha.test' },
  ],
  [{}, { from_uri: OWN, to_uri: ROOM, direction: 'outgoing', unix_timestamp: 5, pending: 0, system: null }],
  [
    { system: true, user: { _id: 'x' } },
    { system: 1, sender: null },
  ],
  [{ text: 'see https://a.test' }, { has_link: 1, category: 'text' }],
  [
    { contentType: FILE, metadata: { filename: 'a.jpg' } },
    { content_type: FILE, category: 'image' },
  ],
])('what %o says is stored as %o, and once', async (message, row) => {
  await app.nuvra.saveConferenceMessage(ROOM, said(message));
  await app.nuvra.saveConferenceMessage(ROOM, said(message));
  expect(await rows()).toMatchObject([row]);
});

test('a message that the room did not take shows as failed, under the id that the room knows', async () => {
  const sent = Object.assign(new Emitter<MessageEvents>(), { id: 'sent' });
  const conference = { _participants: new Map(), remoteIdentity: { uri: ROOM }, sendMessage: () => sent };
  app.nuvra.setState({ currentCall: conference as unknown as ConferenceCall });
  const message = said({});
  app.nuvra.sendConferenceMessage(message);
  await expect.poll(rows).toMatchObject([{ msg_id: sent.id, received: 0 }]); // also should the app end now
  sent.emit('stateChanged', 'pending', 'failed');
  expect(message).toMatchObject({ _id: sent.id, failed: true });
});

test("another account's row of the same id stays as it is", async () => {
  await app.nuvra.saveConferenceMessage(ROOM, said({}));
  app.nuvra.setState({ accountId: 'bob@alpha.test' });
  await app.nuvra.updateConferenceMessage(ROOM, said({ text: 'changed' }));
  await app.nuvra.deleteConferenceMessage(ROOM, said({}));
  expect(await rows()).toMatchObject([{ account: OWN, content: 'hello' }]);
});
