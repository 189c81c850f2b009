import { expect, test } from 'vitest';
import { zipContentLength, type ZipEntry, zipStream } from './zip';

const entry = (name: string, text: string, size = text.length): ZipEntry => ({
  name,
  size,
  chunks: async function* () {
    for (const letter of text) yield new TextEncoder().encode(letter);
  },
});

async function whole(entries: ZipEntry[]): Promise<Buffer> {
  const pieces: Uint8Array[] = [];
  for await (const piece of zipStream(entries)) pieces.push(piece);
  return Buffer.concat(pieces);
}

/** Reads it as many programs do: by the list at its end. */
function names(archive: Buffer): string[] {
  const end = archive.lastIndexOf(Buffer.from([0x50, 0x4b, 5, 6]));
  let at = archive.readUInt32LE(end + 16);
  return Array.from({ length: archive.readUInt16LE(end + 10) }, () => {
    const [name, extra] = [archive.readUInt16LE(at + 28), archive.readUInt16LE(at + 30)];
    const text = archive.toString('utf8', at + 46, at + 46 + name);
    at += 46 + name + extra;
    return text;
  });
}

test('an archive is as long as was said, and a file that has changed meanwhile is cut or filled up', async () => {
  const entries = [
    entry('a/näme.txt', 'hello'),
    entry('empty', ''),
    entry('cut', 'too long', 3),
    entry('short', 'x', 4),
  ];
  const archive = await whole(entries);
  expect(archive).toHaveLength(zipContentLength(entries));
  expect(names(archive)).toEqual(['a/näme.txt', 'empty', 'cut', 'short']);
  expect(archive.includes('too')).toBe(true);
  expect(archive.includes('too ')).toBe(false);
});

test('an archive of more than 4 GB says how long it is', () => {
  const film = { ...entry('film.mp4', ''), size: 5_000_000_000 };
  const [short, long] = [zipContentLength([entry('film.mp4', '')]), zipContentLength([film])];
  expect(long - short).toBe(5_000_000_000 + 20 + 28 + 76); // and its own longer heads
});
