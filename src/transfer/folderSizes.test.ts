import { beforeAll, expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { phone, usePhone } from '../platform/phone';
import { getRemotePartySizes } from './folderSizes';

beforeAll(() => usePhone(startRun(memoryPhone('alice')).phone));

test('storage is counted for each peer, the largest first', async () => {
  for (const [path, size] of [
    ['bob/1/a', 100],
    ['bob/2/b', 50],
    ['carol/1/c', 2000],
  ] as const) {
    const folder = `/documents/alice/${path.slice(0, -2)}`;
    await phone.files.makeFolder(folder);
    await phone.files.writeText(`/documents/alice/${path}`, 'x'.repeat(size));
  }
  const bob = { remote_party: 'bob', size: 150, prettySize: '150 B', dirs: ['1', '2'] };
  expect(await getRemotePartySizes('alice')).toEqual([
    { remote_party: 'all', size: 2150, prettySize: '3 KB' },
    { remote_party: 'carol', size: 2000, prettySize: '2 KB', dirs: ['1'] },
    bob,
  ]);
  expect(await getRemotePartySizes('alice', 'bob')).toEqual([{ ...bob, remote_party: 'all', dirs: undefined }, bob]);
  expect(await getRemotePartySizes('nobody')).toEqual([]);
  expect(await getRemotePartySizes('..')).toEqual([]);
});
