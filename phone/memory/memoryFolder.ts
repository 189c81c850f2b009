import { type Folder, readBytes, type StoredFile } from '../storage/Folder';

import { isWithin, parentOf } from '../storage/paths';

/** A folder that is gone with its process. */
export function memoryFolder(): Folder {
  const files = new Map<string, StoredFile>();
  const folders = new Set(['/']);
  const store = (path: string, bytes: Uint8Array): void => {
    if (!folders.has(parentOf(path))) throw new Error(`No such file or directory: ${parentOf(path)}`);
    files.set(path, { content: bytes, size: bytes.length, modified: Date.now() });
  };
  return {
    read: async (path) => files.get(path) ?? null,
    async list(path) {
      if (!folders.has(path)) return null;
      const inside = (entry: string): boolean => entry !== '/' && parentOf(entry) === path;
      const named = (isFile: boolean) => (entry: string) => ({ name: entry.slice(entry.lastIndexOf('/') + 1), isFile });
      return [...[...folders].filter(inside).map(named(false)), ...[...files.keys()].filter(inside).map(named(true))];
    },
    async makeFolder(path) {
      for (let folder = path; !folders.has(folder); folder = parentOf(folder)) folders.add(folder);
    },
    write: async (path, content) => store(path, await readBytes(content)),
    async append(path, bytes) {
      const old = files.get(path)?.content as Uint8Array | undefined;
      store(path, old ? new Uint8Array([...old, ...bytes]) : bytes.slice());
    },
    async move(from, to) {
      for (const [path, file] of [...files].filter(([path]) => isWithin(path, from))) {
        files.delete(path);
        files.set(to + path.slice(from.length), file);
      }
      for (const folder of [...folders].filter((folder) => isWithin(folder, from))) {
        folders.delete(folder);
        folders.add(to + folder.slice(from.length));
      }
    },
    async remove(path) {
      for (const file of [...files.keys()].filter((file) => isWithin(file, path))) files.delete(file);
      for (const folder of [...folders].filter((folder) => isWithin(folder, path))) folders.delete(folder);
    },
    freeSpace: async () => 2 ** 33,
  };
}
