import { expect, test, vi } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { usePhone } from '../platform/phone';
import { canShrink, hidePlace, shrinkMedia } from './shrinkMedia';

const file = (more: Partial<FileTransferMetadata>): FileTransferMetadata => ({
  transfer_id: 't1',
  filename: 'a.jpg',
  sender: { uri: 'a' },
  receiver: { uri: 'b' },
  ...more,
});
const video = { filename: 'a.mp4', width: 1000, height: 500 };

test.each<[string, Partial<FileTransferMetadata>, size: number, made: number, sent: number]>([
  ['a large picture leaves small', { width: 4000, height: 3000 }, 3000, 1000, 1000],
  ['a picture loses its metadata, whatever it weighs then', { width: 4000, height: 3000 }, 1000, 3000, 3000],
  ['a video of high quality leaves small', { ...video, duration: 1 }, 200_001, 100, 100],
  ['a video of low quality stays as it is', { ...video, duration: 1 }, 200_000, 100, 200_000],
  ['a wide video leaves small', { ...video, width: 1001, duration: 1000 }, 3000, 1000, 1000],
  ['a video that nobody has measured leaves small', { filename: 'a.mp4' }, 3000, 1000, 1000],
])('%s', async (_what, about, size, made, sent) => {
  const { phone } = startRun(memoryPhone('alice'));
  usePhone(phone);
  const { documents, stat, writeBytes } = phone.files;
  const make = async (_from: string, to: string): Promise<void> => writeBytes(to, new Uint8Array(made));
  vi.spyOn(phone.images, 'shrink').mockImplementation((from, to) =>
    make(from, to).then(() => ({ width: 4, height: 3 })),
  );
  vi.spyOn(phone.images, 'compressVideo').mockImplementation((from, to) => make(from, to).then(() => to));
  await writeBytes(`${documents}/a`, new Uint8Array(size));
  const measures = await shrinkMedia(`${documents}/a`, file(about));
  expect((await stat(`${documents}/a`)).size).toBe(sent);
  expect(measures.filesize ?? size).toBe(sent);
  expect(await phone.files.list(documents)).toHaveLength(1);
});

test('what would stand still, or come out as something else, is not drawn anew', () => {
  const names = ['a.gif', 'a.tiff', 'a.pdf', 'a.png', 'a.mp4'];
  expect(names.filter((filename) => canShrink(file({ filename })))).toEqual(['a.png', 'a.mp4']);
  expect(canShrink(file({ filename: 'a', filetype: 'image/svg+xml' }))).toBe(false);
});

test('a film loses its place without being held in memory, and keeps its frames', async () => {
  const { phone } = startRun(memoryPhone('alice'));
  usePhone(phone);
  const { documents, readText, writeText } = phone.files;
  const film = (told: string): string => `\0\0\0\x18mdat+52.3702+004.89/\0\0\0\x18moov${told}\0\0\0\x10freeanything`;
  await writeText(`${documents}/a`, film('+52.3702+004.89/'));
  const read = vi.spyOn(phone.files, 'readBytes');
  await hidePlace(`${documents}/a`, file({ filename: 'a.mp4' }));
  expect(await readText(`${documents}/a`)).toBe(film(' '.repeat(16)));
  expect(Math.max(...read.mock.calls.map(([, length = Infinity]) => length))).toBe(24);
});
