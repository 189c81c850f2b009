import type { FileEntry, FileStat } from '../../src/platform/files';
import { toUtf8 } from './encoding';
import { type Content, type Folder, readBytes, type StoredFile } from './Folder';
import { Line } from './Line';
import { cleanPath, isWithin, parentOf, ROOTS } from './paths';

const missing = (path: string): Error =>
  Object.assign(new Error(`No such file or directory: ${path}`), { code: 'ENOENT' });

/** The phone's files. Everything happens in the order in which it was asked for, whoever asked. */
export class PhoneFiles {
  private readonly line = new Line();

  constructor(private readonly folder: Folder) {
    for (const root of Object.values(ROOTS)) void this.line.next(() => folder.makeFolder(root));
  }

  exists(path: string): Promise<boolean> {
    return this.at(path, async (place) => !!((await this.folder.read(place)) ?? (await this.folder.list(place))));
  }

  read(path: string): Promise<StoredFile> {
    return this.at(path, (place) => this.find(place));
  }

  bytes(path: string, length?: number, offset = 0): Promise<Uint8Array> {
    const end = length === undefined ? undefined : offset + length;
    return this.at(path, async (place) => readBytes((await this.find(place)).content, offset, end));
  }

  stat(path: string): Promise<FileStat> {
    return this.at(path, async (place) => {
      const file = await this.folder.read(place);
      if (file) return { size: file.size, modified: file.modified };
      if (await this.folder.list(place)) return { size: 0, modified: 0 };
      throw missing(place);
    });
  }

  list(path: string): Promise<FileEntry[]> {
    return this.at(path, async (place) => {
      const entries = await this.folder.list(place);
      if (!entries) throw missing(place);
      return Promise.all(
        entries.map(async ({ name, isFile }) => {
          const inside = cleanPath(`${place}/${name}`);
          const file = isFile ? await this.folder.read(inside) : null;
          return { name, path: inside, isFile, size: file?.size ?? 0, modified: file?.modified ?? 0 };
        }),
      );
    });
  }

  makeFolder(path: string): Promise<void> {
    return this.at(path, (place) => this.folder.makeFolder(place));
  }

  write(path: string, content: Content): Promise<void> {
    return this.at(path, async (place) => {
      await this.mustHoldFolder(parentOf(place));
      await this.folder.write(place, content);
    });
  }

  append(path: string, text: string): Promise<void> {
    return this.at(path, async (place) => {
      await this.mustHoldFolder(parentOf(place));
      await this.folder.append(place, toUtf8(text));
    });
  }

  copy(from: string, to: string): Promise<void> {
    return this.at(to, async (target) => {
      const { content } = await this.find(cleanPath(from));
      await this.mustHoldFolder(parentOf(target));
      await this.folder.write(target, content);
    });
  }

  move(from: string, to: string): Promise<void> {
    return this.at(to, async (target) => {
      const source = cleanPath(from);
      if (source === target) return;
      if (isWithin(target, source)) throw new Error(`A folder can't be moved into itself: ${source}`);
      await this.mustExist(source);
      await this.mustHoldFolder(parentOf(target));
      await this.folder.move(source, target);
    });
  }

  remove(path: string): Promise<void> {
    return this.at(path, async (place) => {
      await this.mustExist(place);
      await this.folder.remove(place);
    });
  }

  freeSpace(): Promise<number> {
    return this.folder.freeSpace();
  }

  private at<Answer>(path: string, job: (place: string) => Promise<Answer>): Promise<Answer> {
    return this.line.next(() => job(cleanPath(path)));
  }

  private async find(place: string): Promise<StoredFile> {
    const file = await this.folder.read(place);
    if (!file) throw missing(place);
    return file;
  }

  private async mustExist(place: string): Promise<void> {
    if (!(await this.folder.read(place)) && !(await this.folder.list(place))) throw missing(place);
  }

  private async mustHoldFolder(place: string): Promise<void> {
    if (!(await this.folder.list(place))) throw missing(place);
  }
}
