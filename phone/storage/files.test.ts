import { expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { cleanPath } from './paths';

const { files } = startRun(memoryPhone('alice')).phone;

test.each([
  ['file:///documents/a.txt', '/documents/a.txt'],
  ['/documents//./b/../a.txt', '/documents/a.txt'],
  ['/documents/../../../a.txt', '/a.txt'],
  ['', '/'],
])('%j is %s', (given, clean) => expect(cleanPath(given)).toBe(clean));

test('what is asked without waiting happens in that order', async () => {
  const path = `file://${files.documents}/log.txt`;
  void files.writeText(path, 'started\n');
  for (const line of ['one\n', 'two\n', 'drei €\n']) void files.appendText(path, line);
  expect(await files.readText(path)).toBe('started\none\ntwo\ndrei €\n');
  expect(await files.readBase64(path, 3, 8)).toBe(btoa('one'));
});

test('a moved file takes the place of the old one', async () => {
  const folder = `${files.documents}/chats/bob`;
  await files.makeFolder(folder);
  await files.writeText(`${folder}/new.tmp`, 'new');
  await files.writeText(`${folder}/photo`, 'the old one');
  await files.move(`${folder}/new.tmp`, `${folder}/photo`);
  expect(await files.list(folder)).toEqual([
    { name: 'photo', path: `${folder}/photo`, isFile: true, size: 3, modified: expect.any(Number) },
  ]);
});

test('folders move and go with all that is in them', async () => {
  await files.makeFolder('/documents/old/inner');
  await files.writeText('/documents/old/inner/a', 'a');
  await files.move('/documents/old', '/documents/renamed');
  expect(await files.readText('/documents/renamed/inner/a')).toBe('a');
  expect(await files.names('/documents/renamed')).toEqual(['inner']);
  expect(await files.exists('/documents/old')).toBe(false);
  await files.remove('/documents/renamed');
  expect(await files.exists('/documents/renamed/inner/a')).toBe(false);
});

const nowhere = '/documents/nowhere/a.txt';
test.each([
  ['readText', () => files.readText(nowhere)],
  ['readText without a path', () => files.readText('')],
  ['stat', () => files.stat(nowhere)],
  ['list', () => files.list(nowhere)],
  ['names', () => files.names(nowhere)],
  ['remove', () => files.remove(nowhere)],
  ['move', () => files.move(nowhere, '/documents/b')],
  ['copy', () => files.copy(nowhere, '/documents/b')],
  ['viewUrl', () => files.viewUrl(nowhere)],
  ['writeText, whose folder is missing', () => files.writeText(nowhere, 'a')],
])('%s says when there is no such file', async (_, ask) => {
  await expect(ask()).rejects.toThrow('No such file');
});
