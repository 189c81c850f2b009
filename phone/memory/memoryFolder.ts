import { type Folder, readBytes, type StoredFile } from '../storage/Folder';
import { isWithin, nameOf, parentOf } from '../storage/paths';

/** Files that are gone with their process. */
export function memoryFolder(): Folder {
  const files = new Map<string, StoredFile>();
  /** By path: a file that grows line by line, like the log, isn't copied for each one. */
  const rooms = new Map<string, Uint8Array>();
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
      const { content: present = new Uint8Array() } = files.get(path) ?? {};
      const old = present instanceof Uint8Array ? present : await readBytes(present);
      const added = await readBytes(content);
      const size = old.length + added.length;
      let room = rooms.get(path);
      if (!room || room.buffer !== old.buffer || room.length < size) {
        room = new Uint8Array(size * 2);
        room.set(old);
        rooms.set(path, room);
      }
      room.set(added, old.length);
      files.set(path, { content: room.subarray(0, size), size, modified: Date.now() });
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
