// @vitest-environment node
import { expect, test } from 'vitest';
import { cryptoPrimitives } from '../../phone/run/crypto';
import { type Phone, usePhone } from '../platform/phone';
import { Identity } from './Identity';
import { Message } from './Message';

usePhone({ crypto: cryptoPrimitives } as unknown as Phone);

const bob = new Identity('bob@alpha.test', 'Bob');
const given = { message_id: 'm1', content_type: 'text/plain', content: 'hello', timestamp: '2026-01-31T12:00:00Z' };

test.each([
  ['{"action":"reply"}', { action: 'reply' }, '{"action":"reply"}'],
  ['no JSON', 'no JSON', 'no JSON'],
  [{ action: 'reply' }, null, null],
  ['['.repeat(101) + ']'.repeat(101), null, null],
  [undefined, null, null],
])('metadata %j reads as %j', (metadata, parsed, text) => {
  const message = new Message({ ...given, metadata }, bob);
  expect([message.metadata, message.metadataString]).toEqual([parsed, text]);
});

test('only what came over the wire as HTML is cleaned', () => {
  const content = '<i>hi</i><script>steal()</script>';
  expect(new Message({ ...given, content, content_type: 'text/html' }, bob).content).toBe('<i>hi</i>');
  expect(new Message({ content, contentType: 'text/html', timestamp: 0 }, bob).content).toBe(content);
});

test('a message without an id gets the same one each time it comes, and another than the next', () => {
  const idOf = (content: string, message_id = ''): string => new Message({ ...given, message_id, content }, bob).id;
  expect([idOf('hello'), idOf('bye')]).toEqual([idOf('hello'), expect.not.stringMatching(idOf('hello'))]);
  expect(idOf('hello')).not.toBe('');
  expect(idOf('hello', 'with a mark of the app\x1f')).toBe(idOf('hello'));
});

test('becomes a plain record as JSON', () => {
  expect(JSON.parse(JSON.stringify(new Message({ ...given, disposition: ['display'] }, bob)))).toEqual({
    id: 'm1',
    content: 'hello',
    contentType: 'text/plain',
    dispositionNotification: ['display'],
    dispositionState: null,
    sender: { uri: 'bob@alpha.test', displayName: 'Bob' },
    receiver: null,
    timestamp: '2026-01-31T12:00:00.000Z',
    type: 'normal',
    state: null,
    metadata: null,
  });
});
