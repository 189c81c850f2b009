import { type Folder, type FolderEntry, readBytes, type StoredFile } from '../storage/Folder';
import { isWithin, nameOf, parentOf } from '../storage/paths';
import { serveCalls } from './workerCalls';

// What the types of a page don't know of file handles.
interface WorkerFileHandle extends FileSystemFileHandle {
  move(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
  createSyncAccessHandle(): Promise<{
    getSize(): number;
    write(bytes: Uint8Array, options: { at: number }): number;
    close(): void;
  }>;
}

const PART = 2 ** 23; // a video doesn't have to fit into memory

const phone = self.name;
let root = await navigator.storage.getDirectory();
for (const name of ['phones', phone, 'files']) root = await root.getDirectoryHandle(name, { create: true });

/** Each step into a folder costs the browser a millisecond or more, and nobody else changes these. */
const known = new Map<string, FileSystemDirectoryHandle>();

async function folderAt(path: string, create = false): Promise<FileSystemDirectoryHandle> {
  const found = path === '/' ? root : known.get(path);
  if (found) return found;
  const folder = await (await folderAt(parentOf(path), create)).getDirectoryHandle(nameOf(path), { create });
  known.set(path, folder);
  return folder;
}
const fileAt = async (path: string, create = false): Promise<WorkerFileHandle> =>
  (await (await folderAt(parentOf(path))).getFileHandle(nameOf(path), { create })) as WorkerFileHandle;

/** The last one is for names that no file can have. */
const notThere = new Set(['NotFoundError', 'TypeMismatchError', 'TypeError']);

async function ifThere<Handle>(handle: Promise<Handle>): Promise<Handle | null> {
  try {
    return await handle;
  } catch (error) {
    if (notThere.has((error as Error).name)) return null;
    throw error;
  }
}

const operations = {
  async kindOf(path) {
    if (known.has(path)) return 'folder';
    if (await ifThere(fileAt(path))) return 'file';
    return (await ifThere(folderAt(path))) ? 'folder' : null;
  },
  async read(path): Promise<StoredFile | null> {
    const handle = await ifThere(fileAt(path));
    if (!handle) return null;
    const file = await handle.getFile();
    return { content: file, size: file.size, modified: file.lastModified };
  },
  async list(path) {
    const folder = await ifThere(folderAt(path));
    if (!folder) return null;
    const entries: FolderEntry[] = [];
    for await (const [name, handle] of folder.entries()) entries.push({ name, isFile: handle.kind === 'file' });
    return entries;
  },
  async makeFolder(path) {
    await folderAt(path, true);
  },
  async append(path, content) {
    const access = await (await fileAt(path, true)).createSyncAccessHandle();
    try {
      const size = content instanceof Uint8Array ? content.length : content.size;
      for (let from = 0; from < size; from += PART)
        access.write(await readBytes(content, from, from + PART), { at: access.getSize() });
    } finally {
      access.close();
    }
  },
  async move(from, to) {
    const file = await ifThere(fileAt(from));
    if (file) return file.move(await folderAt(parentOf(to)), nameOf(to));
    // Browsers move no folders.
    await folderAt(to, true);
    for (const { name } of (await operations.list(from)) ?? [])
      await operations.move(`${from}/${name}`, `${to}/${name}`);
    await operations.remove(from);
  },
  async remove(path) {
    for (const folder of known.keys()) if (isWithin(folder, path)) known.delete(folder);
    const parent = await ifThere(folderAt(parentOf(path)));
    if (parent) await ifThere(parent.removeEntry(nameOf(path), { recursive: true }));
  },
  async freeSpace() {
    const { quota = 0, usage = 0 } = await navigator.storage.estimate();
    return quota - usage;
  },
} satisfies Folder;

export type FolderOperations = typeof operations;
serveCalls(operations);
