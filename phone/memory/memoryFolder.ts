import { type Folder, readBytes, type StoredFile } from '../storage/Folder';
import { joinBytes } from '../storage/encoding';
import { isWithin, nameOf, parentOf } from '../storage/paths';

/** Files that are gone with their process. */
export function memoryFolder(): Folder {
  const files = new Map<string, StoredFile>();
  const folders = new Set(['/']);
  const entriesIn = (folder: string, paths: Iterable<string>, isFile: boolean): { name: string; isFile: boolean }[] =>
    [...paths]
      .filter((path) => path !== '/' && parentOf(path) === folder)
      .map((path) => ({ name: nameOf(path), isFile }));
  return {
    kindOf: async (path) => (files.has(path) ? 'file' : folders.has(path) ? 'folder' : null),
    read: async (path) => files.get(path) ?? null,
    list: async (path) =>
      folders.has(path) ? [...entriesIn(path, folders, false), ...entriesIn(path, files.keys(), true)] : null,
    async makeFolder(path) {
      for (let folder = path; !folders.has(folder); folder = parentOf(folder)) folders.add(folder);
    },
    async append(path, content) {
      const old = files.get(path)?.content ?? new Uint8Array();
      const bytes = joinBytes([await readBytes(old), await readBytes(content)]);
      files.set(path, { content: bytes, size: bytes.length, modified: Date.now() });
    },
    async move(from, to) {
      for (const [path, file] of [...files].filter(([path]) => isWithin(path, from))) {
        files.delete(path);
        files.set(to + path.slice(from.length), file);
      }
      for (const folder of [...folders].filter((path) => isWithin(path, from))) {
        folders.delete(folder);
        folders.add(to + folder.slice(from.length));
      }
    },
    async remove(path) {
      for (const places of [files, folders])
        for (const place of [...places.keys()].filter((place) => isWithin(place, path))) places.delete(place);
    },
    freeSpace: async () => 2 ** 33,
  };
}
