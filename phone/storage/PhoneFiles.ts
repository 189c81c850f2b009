import type { FileEntry, FileStat } from '../../src/platform/files';
import { type Content, type Folder, type FolderEntry, readBytes, type StoredFile } from './Folder';
import { Line } from './Line';
import { cleanPath, isWithin, parentOf, ROOTS } from './paths';

/** Where files grow until they are complete; what a crash leaves here goes at the next start. */
const UNFINISHED = '/unfinished';

const missing = (path: string): Error =>
  Object.assign(new Error(`No such file or directory: ${path}`), { code: 'ENOENT' });

/** The phone's files. Everything happens in the order in which it was asked for, whoever asked. */
export class PhoneFiles {
  private readonly line = new Line();

  constructor(private readonly folder: Folder) {
    void this.line.next(async () => {
      await folder.remove(UNFINISHED);
      for (const root of [UNFINISHED, ...Object.values(ROOTS)]) await folder.makeFolder(root);
    });
  }

  exists(path: string): Promise<boolean> {
    return this.at(path, async (place) => (await this.folder.kindOf(place)) !== null);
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
      await this.mustExist(place);
      return { size: 0, modified: 0 };
    });
  }

  list(path: string): Promise<FileEntry[]> {
    return this.at(path, async (place) => {
      const entries = await this.entriesIn(place);
      const describe = async (name: string, isFile: boolean): Promise<FileEntry> => {
        const inside = cleanPath(`${place}/${name}`);
        const file = isFile ? await this.folder.read(inside) : null;
        return { name, path: inside, isFile, size: file?.size ?? 0, modified: file?.modified ?? 0 };
      };
      return Promise.all(entries.map(({ name, isFile }) => describe(name, isFile)));
    });
  }

  names(path: string): Promise<string[]> {
    return this.at(path, async (place) => (await this.entriesIn(place)).map(({ name }) => name));
  }

  makeFolder(path: string): Promise<void> {
    return this.at(path, (place) => this.folder.makeFolder(place));
  }

  write(path: string, content: Content): Promise<void> {
    return this.at(path, (place) => this.store(place, content));
  }

  /** A part of it. */
  overwrite(path: string, bytes: Uint8Array, offset: number): Promise<void> {
    return this.at(path, async (place) => {
      const { content } = await this.find(place);
      await this.store(place, content.slice(0, offset), bytes, content.slice(offset + bytes.length));
    });
  }

  append(path: string, content: Content): Promise<void> {
    return this.at(path, async (place) => {
      await this.mustExist(parentOf(place));
      await this.folder.append(place, content);
    });
  }

  copy(from: string, to: string): Promise<void> {
    return this.at(to, async (place) => {
      const { content } = await this.find(cleanPath(from));
      await this.store(place, content);
    });
  }

  move(from: string, to: string): Promise<void> {
    return this.at(to, (place) => this.moveNow(cleanPath(from), place));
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

  /** A fresh place for a file that grows out of everybody's sight, until it is moved to where it belongs. */
  unfinished(): string {
    return `${UNFINISHED}/${crypto.randomUUID()}`;
  }

  private at<Answer>(path: string, job: (place: string) => Promise<Answer>): Promise<Answer> {
    return this.line.next(() => job(cleanPath(path)));
  }

  private async entriesIn(place: string): Promise<FolderEntry[]> {
    const entries = await this.folder.list(place);
    if (!entries) throw missing(place);
    return entries;
  }

  private async mustExist(place: string): Promise<void> {
    if (!(await this.folder.kindOf(place))) throw missing(place);
  }

  private async find(place: string): Promise<StoredFile> {
    const file = await this.folder.read(place);
    if (!file) throw missing(place);
    return file;
  }

  private async moveNow(from: string, to: string): Promise<void> {
    if (from === to) return;
    if (isWithin(to, from)) throw new Error(`A folder can't be moved into itself: ${from}`);
    await this.mustExist(from);
    await this.put(from, to);
  }

  /** `ready`: what has to happen before; the questions don't wait for it, since each answer takes its time. */
  private async put(source: string, place: string, ready?: Promise<void>): Promise<void> {
    const asked = [this.folder.kindOf(parentOf(place)), this.folder.kindOf(place)];
    const [[parent, present]] = await Promise.all([Promise.all(asked), ready]);
    if (!parent) throw missing(parentOf(place));
    if (present === 'folder') await this.folder.remove(place);
    await this.folder.move(source, place);
  }

  private async store(place: string, ...parts: Content[]): Promise<void> {
    const growing = this.unfinished();
    const grow = async (): Promise<void> => {
      for (const part of parts) await this.folder.append(growing, part);
    };
    try {
      await this.put(growing, place, grow());
    } catch (error) {
      await this.folder.remove(growing);
      throw error;
    }
  }
}
