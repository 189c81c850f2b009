import { beforeAll, expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { phone, usePhone } from '../platform/phone';
import { crc24Checksum, crc24Init, crc24UpdateFromBase64 } from './crc24';
import { beautyFileNameForBubble, getErrorMessage } from './fileCaptions';
import { fileKind, isVideo } from './fileKinds';
import { beautySize, formatBytes, isFileEncryptable } from './fileSizes';
import type { FileTransferMetadata } from './fileTransferMetadata';
import { fileOfMessage } from './ownFiles';

beforeAll(() => usePhone(startRun(memoryPhone('alice')).phone));

test.each([
  ['photo.JPG.asc', undefined, 'image'],
  ['nuvra-audio-recording-17', null, 'audio'],
  ['clip.ogg', undefined, 'audio'],
  ['clip.Mov', undefined, 'video'],
  ['unnamed', 'video/mp4', 'video'],
  ['report.pdf', 'application/pdf', 'other'],
  ['', 'image/png', 'other'],
  [undefined, undefined, 'other'],
])('%s of the type %s is: %s', (name, type, kind) => expect(fileKind(name, type)).toBe(kind));

test('an ".ogg" file may also hold a film', () => expect(isVideo('clip.ogg')).toBe(true));

test.each<[string, Partial<FileTransferMetadata>]>([
  ['Movie', { filename: 'a.jpg', preview: true, duration: 3 }],
  ['Photo', { filename: 'a.pdf', preview: true }],
  ['Conference recording', { filename: 'a.mp3', is_conference: true, call_recording: true }],
  ['Conference recording', { filename: 'Nuvra-conf-recording-1.wav' }],
  ['Call recording', { filename: 'audio-recording-1.wav.asc' }],
  ['Audio recording', { filename: 'nuvra-audio-recording-1.m4a' }],
  ['Video', { filename: 'a.mp4' }],
  [' report.pdf', { filename: 'report.pdf.asc' }],
  ['Decrypt report.pdf', { filename: 'report.pdf.asc', local_url: '/a/report.pdf.asc' }],
  ['report.pdf', { filename: 'report.pdf.asc', local_url: '/a/report.pdf' }],
  ['Upload report.pdf', { filename: 'report.pdf', local_url: '/a', failed: true, direction: 'outgoing' }],
  ['report.pdf', { filename: 'report.pdf', local_url: '/a', failed: true, direction: 'incoming' }],
])('the bubble says "%s" for %j', (caption, file) =>
  expect(beautyFileNameForBubble(file as { filename: string })).toBe(caption),
);

test.each([
  [true, 'bob@beta.test/m1/menu.pdf'],
  [true, '+31612345678/m1/menu.pdf'],
  [true, 'conference/lunch@conference.alpha.test/files/m1/menu.pdf'],
  [true, 'conference/lunch@conference.alpha.test/files/menu.pdf'], // as older versions kept them
  [false, 'bob@beta.test/another/menu.pdf'],
  [false, 'messages/m1/backup.json'],
  [false, 'm1/menu.pdf'],
])('it is %s that the message m1 may name %s', (mayName, way) => {
  const path = `${phone.files.documents}/alice@alpha.test/${way}`;
  expect(fileOfMessage('m1', `file://${path}`)).toBe(mayName ? path : null);
});

test.each([
  ['timeout', 'timeout'],
  [{ error: 'timeout', errorCode: 500 }, 'timeout (500)'],
  [{ error: 'timeout', errorCode: '404' }, 'File not found'],
  [{ error: 'timeout' }, 'timeout'],
  [{}, 'Unknown error'],
  [7, 'Unknown error'],
])('the failure %j reads "%s"', (failure, text) => expect(getErrorMessage(failure)).toBe(text));

test.each([
  [0, '0 B', '0 KB'],
  [1023, '1023 B', '1 KB'],
  [1536, '2 KB', '2 KB'],
  [1024 ** 2, '1 MB', '1024 KB'],
  [1024 ** 2 + 1, '2 MB', '2 MB'],
  [1024 ** 3 + 1, '2 GB', '2 GB'],
  [1024 ** 4, '1 TB', '1024 GB'],
  [1024 ** 5, '1024 TB', '1048576 GB'],
])('%d bytes are %s, or in short %s', (bytes, text, short) => {
  expect(formatBytes(bytes)).toBe(text);
  expect(beautySize(bytes)).toBe(short);
});

test('files above the limit are not encrypted, but for recorded calls', () => {
  const filesize = 20_000_001;
  expect([undefined, 0, filesize].map((limit) => isFileEncryptable({ filesize }, limit))).toEqual([false, false, true]);
  expect(isFileEncryptable({})).toBe(true);
  expect(isFileEncryptable({ filesize, call_recording: true })).toBe(true);
});

test('a checksum may be fed in pieces', () => {
  const pieces = ['MTIz', 'NDU2', 'Nzg5'];
  expect(pieces.reduce(crc24UpdateFromBase64, crc24Init())).toBe(0x21cf02);
  expect(crc24UpdateFromBase64(crc24Init(), pieces.join(''))).toBe(0x21cf02);
  expect(crc24Checksum(crc24Init())).toBe('twTO');
});
