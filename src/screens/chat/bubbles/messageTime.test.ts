import { expect, test } from 'vitest';
import { text } from '../../../../test/chatOnPhone';
import type { ChatMessage } from '../../../foundation/chatMessage';
import type { ChatRow } from './chatRow';
import { ticks, timeLine } from './messageTime';

const memo = { audio: 'memo.m4a', metadata: { filename: 'memo.m4a', filesize: 1_048_576 } };
const place = { contentType: 'application/nuvra-location-sharing' };
const position = (latitude: unknown): unknown => ({ action: 'location', value: { latitude, longitude: 5 } });

const row = (number: number, message: Partial<ChatMessage> = {}, more: Partial<ChatRow> = {}): ChatRow =>
  ({
    currentMessage: text(number, message),
    orderBy: 'timestamp',
    imageGroups: new Map([['m8', ['m8', 'm10']]]),
    messagesById: new Map([['m10', text(10, { sent: true, pending: true })]]),
    audioDurations: new Map([1, 2].map((memoOf) => [`m${memoOf}`, 65.4])),
    locationData: { m3: [position(50), position(51), position(52), position('?'), { action: 'label' }] },
    ...more,
  }) as ChatRow;

test.each([
  ['a text', row(7), '12:07 PM'],
  ['one of the night', row(7, { createdAt: new Date(2026, 2, 5, 0, 30) }), '12:30 AM'],
  ['one of the evening', row(7, { createdAt: new Date(2026, 2, 5, 21, 5) }), '9:05 PM'],
  ['a voice message from bob', row(1, memo), '12:01 PM  •  1 MB  •  1:05'],
  ['a voice message to bob', row(2, memo), '1:05  •  1 MB  •  12:02 PM'],
  ['one that was never played', row(4, memo), '1 MB  •  12:04 PM'],
  ['a burst of pictures', row(8, memo), '12:08 PM'],
  ['a burst in the list by size', row(8, memo, { orderBy: 'size' }), '1 MB  •  12:08 PM'],
  ['a shared way', row(3, place), '↻ 3  •  12:03 PM'],
  ['a shared way that just began', row(5, place), '↻ 1  •  12:05 PM'],
  ['a place shared once', row(3, { ...place, metadata: { one_shot: true } }), '12:03 PM'],
  ['a file that waits to be sent', row(2, { metadata: { ...memo.metadata, preview: true } }), ''],
])('%s says in small print: %s', (_, message, line) => expect(timeLine(message)).toBe(line));

test.each([
  ['waits', row(2, { pending: true }), '🕓'],
  ['has been delivered', row(2, { sent: true }), '✓'],
  ['has been read', row(2, { sent: true, received: true }), '✓✓'],
  ['could not be uploaded', row(2, { sent: true, failed: true }), ''],
  ['is from somebody else', row(1, { sent: true, received: true }), ''],
  ['is listed by size', row(2, { sent: true }, { orderBy: 'size' }), ''],
  ['is a burst whose newest picture waits', row(8, { sent: true, received: true }), '✓🕓'],
])('a message that %s has the ticks "%s"', (_, message, marks) => expect(ticks(message)).toBe(marks));
