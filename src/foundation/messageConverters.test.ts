import { beforeAll, expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { phone, usePhone } from '../platform/phone';
import { isPendingInlineImage, reservedImageAspect } from './chatMessage';
import {
  type Checked,
  type LibraryMessage,
  type MessageCategory,
  type MessageRow,
  nuvra2ChatMessage,
  sql2ChatMessage,
} from './messageConverters';

const FOLDER = '/documents/alice@alpha.test/bob@alpha.test/1';
const OLD_FOLDER = FOLDER.replace('/documents', '/data/user/0/com.example.app/files');
const TRANSFER = 'application/nuvra-file-transfer';
const bob = { uri: 'bob@alpha.test', toString: () => 'Bob <bob@alpha.test>' };

beforeAll(async () => {
  usePhone(startRun(memoryPhone('alice')).phone);
  await phone.files.makeFolder(FOLDER);
  for (const name of ['photo.jpg', 'photo.jpg.asc', 'song.ogg', 'clip.mp4', 'report.pdf']) {
    await phone.files.writeText(`${FOLDER}/${name}`, 'x');
  }
  for (const name of ['empty.jpg', 'empty.txt']) await phone.files.writeText(`${FOLDER}/${name}`, '');
  await phone.files.writeText('/documents/alice.key', 'secret');
});

const message = (contentType: string, content: unknown, more: Partial<LibraryMessage> = {}): Checked<LibraryMessage> =>
  ({
    id: 'm1',
    contentType,
    content: typeof content === 'string' ? content : JSON.stringify(content),
    timestamp: new Date(1000),
    sender: bob,
    ...more,
  }) as Checked<LibraryMessage>;

const row = (more: Partial<MessageRow>): MessageRow => ({
  msg_id: 'm1',
  unix_timestamp: 60,
  content: 'Hello',
  content_type: 'text/plain',
  sender: '',
  from_uri: bob.uri,
  direction: 'incoming',
  received: 1,
  ...more,
});

const fileRow = (metadata: Record<string, unknown>, more: Partial<MessageRow> = {}): MessageRow =>
  row({ content_type: TRANSFER, content: '', metadata: JSON.stringify(metadata), ...more });

test('a message that just came in names its sender', () => {
  expect(nuvra2ChatMessage(message('text/plain', 'Hello'))).toMatchObject({
    _id: 'm1',
    key: 'm1',
    text: 'Hello',
    html: null,
    createdAt: new Date(1000),
    received: true,
    direction: 'incoming',
    system: false,
    failed: false,
    metadata: {},
    user: { _id: bob.uri, name: 'Bob <bob@alpha.test>' },
  });
  expect(nuvra2ChatMessage(message('text/plain', 'Hi'), null, 'outgoing').user).toEqual({});
  const room = { uri: 'tea@conference.alpha.test', toString: () => 'tea' };
  expect(nuvra2ChatMessage(message('text/plain', 'Welcome!', { sender: room })).system).toBe(true);
});

test.each([
  ['text/plain', 'Welcome! Have fun', { text: 'Welcome! Have fun', system: false }],
  ['text/html', '<meta x><b>A&nbsp;b</b>', { text: 'A b', html: '<b>A&nbsp;b</b>' }],
  ['image/png', 'aGk=', { text: 'Photo', image: 'data:image/png;base64,aGk=' }],
  ['application/nuvra-location-sharing', '{}', { text: null }],
  ['application/x-new', '', { text: 'Unknown message received application/x-new' }],
  [TRANSFER, '{broken', { text: null, image: null, metadata: {} }],
  [
    TRANSFER,
    { filename: 'song.ogg', local_url: `${OLD_FOLDER}/song.ogg` },
    { text: 'Audio recording', audio: `file://${FOLDER}/song.ogg`, video: null },
  ],
  [
    TRANSFER,
    { filename: 'photo.jpg', local_url: `${FOLDER}/photo.jpg`, error: 'decryption failed' },
    { text: 'Photo', image: null },
  ],
])('a message of the type %s with %j shows %j', (contentType, content, shown) =>
  expect(nuvra2ChatMessage(message(contentType, content))).toMatchObject(shown),
);

test('a message without a time is from now', () => {
  const { createdAt } = nuvra2ChatMessage(message('text/plain', 'Hi', { timestamp: 'yesterday' }));
  expect(Math.abs(createdAt.getTime() - Date.now())).toBeLessThan(5000);
});

test.each([
  ['duration', 3000, 3000],
  ['duration', 1e12, undefined],
  ['duration', 'soon', undefined],
  ['filesize', 5_000_000_000, 5_000_000_000],
  ['filesize', 1e300, undefined],
  ['filesize', -1, undefined],
])('of a file whose sender claims a %s of %s, %s is believed', async (field, claimed, believed) => {
  const file = { filename: 'song.ogg', local_url: `${FOLDER}/song.ogg`, [field]: claimed };
  const message = await sql2ChatMessage(fileRow(file));
  expect(message!.metadata[field]).toBe(believed);
});

test('a peer cannot make the app show a file outside the documents folder', async () => {
  for (const local_url of [
    '/etc/photo.jpg',
    `${FOLDER}/../../../../databases/photo.jpg`,
    'https://track.example/photo.jpg',
  ]) {
    const metadata = { filename: 'photo.jpg', local_url };
    const live = nuvra2ChatMessage(message(TRANSFER, metadata));
    const stored = await sql2ChatMessage(fileRow(metadata));
    const inline = await sql2ChatMessage(row({ metadata: JSON.stringify({ local_url }) }));
    for (const shown of [live, stored, inline]) expect(shown?.image).toBeNull();
    expect([live.metadata.local_url, stored?.metadata.local_url]).toEqual([null, null]);
  }
});

test('a stored message keeps its marks, its time and its sender', async () => {
  const stored = row({
    timestamp: JSON.stringify(new Date(90_500)),
    sent: 1,
    received: 2,
    pending: 0,
    system: 1,
    pinned: 1,
    call_id: 'c1',
    disposition_notification: 'positive-delivery,display',
    metadata: '{"rotation":90,"label":"Cat"}',
  });
  expect(await sql2ChatMessage(stored)).toMatchObject({
    text: 'Hello',
    createdAt: new Date(90_500),
    sent: true,
    received: false,
    pending: false,
    system: true,
    pinned: true,
    callId: 'c1',
    dispositionNotification: ['positive-delivery', 'display'],
    rotation: 90,
    label: 'Cat',
    user: { _id: bob.uri, name: bob.uri },
    failed: false,
  });
  expect((await sql2ChatMessage(row({ timestamp: 'null' })))?.createdAt).toEqual(new Date(60_000));
});

test.each<[string, Partial<MessageRow>, boolean, string]>([
  ['outgoing, never accepted', { direction: 'outgoing', received: 0 }, true, 'Hello'],
  ['incoming, not confirmed yet', { received: 0 }, false, 'Hello'],
  ['outgoing, still on its way', { direction: 'outgoing', received: null }, false, 'Hello'],
  ['not decrypted', { encrypted: 3, content: '-----BEGIN PGP MESSAGE-----' }, true, ' - decryption failed'],
  ['decrypted later', { encrypted: 1, content: '-----BEGIN PGP MESSAGE-----' }, false, ''],
])('a message that is %s', async (_, columns, failed, text) => {
  expect(await sql2ChatMessage(row(columns))).toMatchObject({ failed, text });
  const html = await sql2ChatMessage(row({ ...columns, content_type: 'text/html' }));
  expect(html?.html).not.toContain('PGP');
});

test.each<[string, Record<string, unknown>, Record<string, unknown>]>([
  [
    'a picture of an earlier installation',
    { filename: 'photo.jpg', local_url: `${OLD_FOLDER}/photo.jpg` },
    { image: `file://${FOLDER}/photo.jpg`, text: 'Photo' },
  ],
  [
    'a picture with its own copy',
    { filename: 'photo.jpg', filetype: 'image/jpeg', b64: 'aGk=', local_url: `${FOLDER}/photo.jpg` },
    { image: 'data:image/jpeg;base64,aGk=' },
  ],
  ['the same without a file', { filename: 'photo.jpg', filetype: 'image/jpeg', b64: 'aGk=' }, { image: null }],
  [
    'a picture that is still encrypted',
    { filename: 'photo.jpg.asc', local_url: `${FOLDER}/photo.jpg.asc` },
    { image: null, text: 'Photo' },
  ],
  [
    'an empty document',
    { filename: 'empty.txt', local_url: `${FOLDER}/empty.txt` },
    { metadata: { local_url: `${FOLDER}/empty.txt` } },
  ],
  [
    'an empty picture',
    { filename: 'empty.jpg', local_url: `${FOLDER}/empty.jpg` },
    { image: null, metadata: { local_url: null } },
  ],
  [
    'a document that is gone',
    { filename: 'gone.pdf', local_url: `${FOLDER}/gone.pdf` },
    { text: ' gone.pdf', metadata: { local_url: null } },
  ],
  [
    'a film',
    { filename: 'clip.mp4', local_url: `file://${FOLDER}/clip.mp4` },
    { video: `file://${FOLDER}/clip.mp4`, position: 0, playing: false },
  ],
  ['a failed file', { filename: 'report.pdf', error: 'timeout' }, { text: ' report.pdf - timeout', failed: true }],
])('%s', async (_, metadata, shown) => expect(await sql2ChatMessage(fileRow(metadata))).toMatchObject(shown));

test.each<[string, MessageCategory[]]>([
  ['photo.jpg', ['image']],
  ['song.ogg', ['audio']],
  ['clip.mp4', ['video']],
  ['report.pdf', ['other']],
])('%s is listed under %j only', async (filename, expected) => {
  const categories: MessageCategory[] = ['text', 'links', 'image', 'audio', 'video', 'other'];
  const found = await Promise.all(
    categories.map((category) => sql2ChatMessage(fileRow({ filename }), null, { category })),
  );
  expect(categories.filter((_category, place) => found[place])).toEqual(expected);
});

test('a row without readable file data is no message, a picture that came as a message is', async () => {
  expect(await sql2ChatMessage(row({ content_type: TRANSFER, content: '{broken' }))).toBeNull();
  expect(await sql2ChatMessage(row({}), null, { category: 'other' })).toBeNull();
  const image = 'data:image/jpeg;base64,ab//cd==';
  expect(await sql2ChatMessage(row({ content_type: 'image/jpeg', image }))).toMatchObject({ image, text: 'Photo' });
});

test('a peer that sends nonsense about a file does not break the chat', async () => {
  const nonsense = { filename: 'report.pdf', label: {}, rotation: '90deg', local_url: 7, error: ['x'], filetype: null };
  const shown = { text: ' report.pdf', label: null, rotation: 0, failed: false };
  expect(await sql2ChatMessage(fileRow(nonsense))).toMatchObject(shown);
  expect(await sql2ChatMessage(row({ metadata: '{"local_url":7}' }))).toMatchObject({ text: 'Hello', image: null });
  expect(nuvra2ChatMessage(message(TRANSFER, nonsense)).text).toBe(' report.pdf');
});

test('a text that names a file is a text', async () => {
  const metadata = JSON.stringify({ filename: 'photo.jpg', local_url: `${FOLDER}/photo.jpg` });
  expect(await sql2ChatMessage(row({ metadata }))).toMatchObject({ text: 'Hello', image: null, metadata: {} });
});

test('room is kept for a picture that is not here yet', async () => {
  const waiting = await sql2ChatMessage(fileRow({ filename: 'new.jpg' }));
  expect(isPendingInlineImage(waiting)).toBe(true);
  expect(isPendingInlineImage({ ...waiting!, image: 'x' })).toBe(false);
  expect(isPendingInlineImage({ ...waiting!, metadata: { filename: 'new.jpg', error: 'timeout' } })).toBe(false);
  expect([{ width: 30, height: 20 }, { width: 0, height: 10 }, {}].map(reservedImageAspect)).toEqual([1.5, 1, 1]);
});
