import type { Files } from '../../platform/files';
import { type AvatarIndex, emptyIndex, indexText, isPicture, parseIndex } from './avatarIndex';

export type PictureFiles = Pick<
  Files,
  'makeFolder' | 'move' | 'names' | 'readBase64' | 'readText' | 'remove' | 'writeBase64' | 'writeText'
>;

const INDEX = 'index.json';

/**
 * The pictures of one account and their index. Whenever the app is killed, the index on the phone names files that are
 * there: a new file comes before the index that names it, and an old one goes after it.
 */
export class PictureFolder {
  private readonly unwanted = new Set<string>();
  private isMade = false;
  private saving = Promise.resolve();
  private next: Promise<void> | null = null;
  private isTidying = false;
  private index = emptyIndex();

  constructor(
    private readonly files: PictureFiles,
    readonly path: string,
    private readonly log: (text: string) => void,
  ) {}

  /** Looks at the folder once, for each question to the phone's files takes its time. */
  async load(account: string): Promise<AvatarIndex> {
    const present = new Set(await this.files.names(this.path).catch(() => []));
    if (!present.has(INDEX)) return this.index;
    try {
      this.index = parseIndex(await this.files.readText(`${this.path}/${INDEX}`));
    } catch (error) {
      this.log(`Cannot read the avatar index of ${account}: ${(error as Error).message}`);
      return this.index;
    }
    const before = this.index.cache.size + this.index.local.size;
    const { cache, local } = this.index;
    for (const [id, { file }] of cache) if (!present.has(file)) cache.delete(id);
    for (const [id, entry] of local) if (isPicture(entry) && !present.has(entry.file)) local.delete(id);
    const named = this.named();
    for (const name of present) if (name !== INDEX && !named.has(name)) this.unwanted.add(name);
    if (cache.size + local.size < before || this.unwanted.size > 0) void this.save();
    return this.index;
  }

  async write(file: string, base64: string): Promise<void> {
    this.unwanted.delete(file);
    await this.make();
    await this.files.writeBase64(`${this.path}/${file}`, base64);
  }

  /** Null when it is gone. */
  read(file: string): Promise<string | null> {
    return this.files.readBase64(`${this.path}/${file}`).catch(() => null);
  }

  /** It goes once the index no longer names it. */
  discard(file: string | undefined): void {
    if (file) this.unwanted.add(file);
  }

  /** Whoever asks while the index is being written waits for the next time, which is everybody's. */
  save(): Promise<void> {
    this.next ??= this.saving = this.saving.then(() => {
      this.next = null;
      return this.saveNow();
    });
    return this.next;
  }

  /** Done when nothing is being written. */
  idle(): Promise<void> {
    return this.saving;
  }

  private async saveNow(): Promise<void> {
    const place = `${this.path}/${INDEX}`;
    try {
      await this.make();
      const unwanted = new Set(this.unwanted);
      await this.files.writeText(`${place}.tmp`, indexText(this.index));
      await this.files.move(`${place}.tmp`, place);
      void this.tidyUp(unwanted);
    } catch (error) {
      this.log(`Cannot save the avatar index: ${(error as Error).message}`);
    }
  }

  /** Nobody waits for it. */
  private async tidyUp(unwanted: ReadonlySet<string>): Promise<void> {
    if (this.isTidying) return; // what is left over goes after the next save
    this.isTidying = true;
    for (const file of unwanted) {
      if (!this.unwanted.delete(file)) continue; // written anew meanwhile
      await this.files.remove(`${this.path}/${file}`).catch(() => undefined);
    }
    this.isTidying = false;
  }

  private async make(): Promise<void> {
    if (!this.isMade) await this.files.makeFolder(this.path);
    this.isMade = true;
  }

  private named(): Set<string> {
    const { cache, local } = this.index;
    const own = [...local.values()].filter(isPicture);
    return new Set([...cache.values(), ...own].map(({ file }) => file));
  }
}
