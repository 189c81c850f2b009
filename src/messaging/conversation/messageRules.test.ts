import { expect, test } from 'vitest';
import type { MessageMetadata } from '../../contacts/contact';
import type { ChatMessage } from '../../foundation/chatMessage';
import { previewOf } from './messagePreview';
import { categoryOf, newestFirst, withMetadata } from './messageRules';

const FILE = 'application/nuvra-file-transfer';
const LOCATION = 'application/nuvra-location-sharing';
const METADATA = 'application/nuvra-message-metadata';
const origin = { action: 'location', value: { latitude: 1, longitude: 2 } };

test.each([
  ['text', 'text/html'],
  ['image', FILE, { filename: 'sea.jpg.asc' }],
  ['audio', FILE, '{"filename":"nuvra-audio-recording-1","filetype":"application/octet-stream"}'],
  ['audio', FILE, { filename: 'talk.ogg' }],
  ['video', FILE, { filename: 'clip', filetype: 'video/mp4' }],
  ['other', FILE, { filename: 'letter.pdf', filetype: 7 }],
  ['other', FILE, 'half a rec'],
  ['other', FILE, '["sea.jpg"]'],
  [null, FILE, { filetype: 'image/png' }],
  ['location', LOCATION, null, 'location_start'],
  [null, LOCATION, null, 'meeting_update'],
  ['location', METADATA, null, null, JSON.stringify(origin)],
  [null, METADATA, null, null, JSON.stringify({ ...origin, isUpdate: true })],
  [null, METADATA, null, null, '{"action":"reply","value":"location"}'],
  [null, 'image/png'],
  [null, null],
])('the category %s belongs to %s %j', (category, contentType, metadata?, action?, body?) => {
  expect(categoryOf(contentType, metadata, action, body)).toBe(category);
});

const message = (given: Partial<ChatMessage> = {}): ChatMessage => ({
  _id: 'm',
  key: 'm',
  text: 'hello',
  contentType: 'text/plain',
  createdAt: new Date(0),
  direction: 'incoming',
  metadata: {},
  user: {},
  ...given,
});
const preview = (text: string, given: Partial<ChatMessage> = {}, isReply = false): string | null =>
  previewOf(message({ text, ...given }), { isReply });

test.each([
  ['an ordinary text', 'hello', 'hello'],
  ['a long one', 'x'.repeat(101), 'x'.repeat(100)],
  ['a picture that would be cut in two', `${'x'.repeat(99)}😀`, 'x'.repeat(99)],
  ['a note with a time', '📍 Ann stopped sharing live location at 09:15', null],
  ['a note without', "📍 Ann's location sharing expired", null],
  ['an answer to a request', 'Ann declined your meet-up request at 9:15 PM', null],
  ['a person who begins like a note', 'Meet-up request by the boss at noon, who comes?', '='],
  ['a person who ends like one', 'Remember: Meet-up declined', '='],
])('the list of contacts shows %s', (_, text, shown) => {
  expect(preview(text)).toBe(shown === '=' ? text : shown);
});

test('HTML is shown as its text, and what is no text of its own not at all', () => {
  expect(preview('', { contentType: 'text/html', html: '<p>Hi <b>there</b></p>' })).toBe('Hi there');
  expect(preview('sea.jpg', { contentType: FILE })).toBeNull();
  expect(preview('Ann arrived at the meeting point', { metadata: { meetingArrival: true } })).toBeNull();
  expect(preview('👍', { metadata: { isReaction: true } })).toBeNull();
});

test('pictographs are a reaction when they answer a message', () => {
  expect(preview('👍🏽 ❤️', {}, true)).toBeNull();
  expect(preview('👍🏽 ❤️')).toBe('👍🏽 ❤️');
  expect(preview('100', {}, true)).toBe('100');
  expect(preview('👍'.repeat(13), {}, true)).not.toBeNull();
});

test('what was said about a message changes how it is drawn, and nothing else', () => {
  const said = (action: string, value: unknown): MessageMetadata => ({
    messageId: 'm',
    metadataId: 'n',
    action,
    value,
    timestamp: 0,
  });
  const records = [said('label', 'At the sea'), said('rotation', 90), said('reply', 'm0'), said('consumed', 50)];
  expect(withMetadata(message(), { m: records })).toEqual(message({ text: 'At the sea', rotation: 90, replyId: 'm0' }));
  const plain = message({ _id: 'constructor' });
  expect(withMetadata(plain, {})).toBe(plain);
  expect(withMetadata(plain, { constructor: [said('label', 'hello')] })).toBe(plain);
});

test('the newest message comes first, and of one moment the one with the greater id', () => {
  const at = (_id: string, ms: number): ChatMessage => message({ _id, createdAt: new Date(ms) });
  const sorted = [at('a', 1), at('c', 2), at('b', 1), at('d', 0)].sort(newestFirst);
  expect(sorted.map(({ _id }) => _id)).toEqual(['c', 'b', 'a', 'd']);
});
