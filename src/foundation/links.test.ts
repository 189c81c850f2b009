import { beforeAll, expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { usePhone } from '../platform/phone';
import { parseNuvraCallUrl, parseNuvraConferenceUrl, resolveLocalUrl } from './links';
import { ownFile } from './ownFiles';

beforeAll(() => usePhone(startRun(memoryPhone('alice')).phone));

const oldPhone = '/var/mobile/Containers/Data/Application/0A1B-22/Documents';

test.each([
  [`file://${oldPhone}/a/b.jpg`, 'file:///documents/a/b.jpg'],
  ['/data/user/0/com.example.app/files/a//b.jpg', '/documents/a/b.jpg'],
  ['/documents//a/b.jpg', '/documents/a/b.jpg'],
  ['/data/user/0/com.example.app/databases/app.db', '/data/user/0/com.example.app/databases/app.db'],
  [null, null],
])('the stored path %s is now %s', (stored, now) => expect(resolveLocalUrl(stored)).toBe(now));

test.each([
  ['file:///documents/alice/a.jpg', '/documents/alice/a.jpg'],
  [`${oldPhone}/alice/../bob/a.jpg`, '/documents/bob/a.jpg'],
  ['/documents/../databases/app.db', null],
  [`${oldPhone}/../../databases/app.db`, null],
  ['/documents-of-others/a.jpg', null],
  ['/documents', null],
  ['https://example.org/documents/a.jpg', null],
  ['documents/a.jpg', null],
  [undefined, null],
])('of %s the app opens %s', (named, path) => expect(ownFile(named)).toBe(path));

test.each([
  ['nuvra://alpha.test/conference/room1', { nuvraDomain: 'alpha.test', conferenceRoom: 'room1' }],
  ['nuvra://alpha.test//conference//room1/more', { nuvraDomain: 'alpha.test', conferenceRoom: 'room1' }],
  ['nuvra://alpha.test/conference/', null],
  ['nuvra://alpha.test', null],
  ['https://alpha.test/conference/room1', null],
  [{}, null],
])('%s leads to the conference %j', (link, conference) => expect(parseNuvraConferenceUrl(link)).toEqual(conference));

test.each([
  ['https://alpha.test/call/abc%40def?x=1#y', 'abc@def'],
  ['HTTP://alpha.test/Call/a%zz//', 'a%zz'],
  ['https://alpha.test/call/', null],
  ['https://alpha.test/call//?x=1', null],
  ['see https://alpha.test/call/abc', null],
])('%s calls %s', (link, id) => expect(parseNuvraCallUrl(link)).toBe(id));

test('a call link that is all slashes is read at once', () => {
  const start = process.cpuUsage();
  expect(parseNuvraCallUrl(`https://alpha.test/call/${'/'.repeat(200_000)}x`)).toMatch(/x$/);
  expect(process.cpuUsage(start).user).toBeLessThan(500_000); // microseconds of work, however busy the machine is
});
