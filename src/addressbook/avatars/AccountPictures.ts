import { Belongings } from '../../foundation/belongings';
import type { ServerAvatar } from '../../nuvrartc/types';
import {
  type AvatarCacheEntry,
  type AvatarIndex,
  type AvatarLocalEntry,
  emptyIndex,
  isPicture,
  type LocalPicture,
} from './avatarIndex';
import type { PictureFolder } from './PictureFolder';
import {
  AVATAR_CONTENT_TYPE,
  extensionFor,
  plainType,
  readablePhoto,
  safeFileName,
  sourceHash,
  validName,
} from './pictureNames';
import type { AvatarContact, AvatarHooks } from './types';

/** What the pictures of every account have in common. */
export interface PictureOwner {
  deviceId: string | null;
  deviceName: string | null;
  hooks: Partial<AvatarHooks>;
  log(text: string): void;
  /** Somebody looks different now. */
  changed(ids: readonly string[]): void;
}

/**
 * The pictures of the signed-in account. The index in memory is the truth, and changes in one step: nobody waits between
 * looking at an entry and replacing it. What was underway for an account that has left finds `lasts` false.
 */
export class AccountPictures {
  readonly owned = new Belongings();
  readonly loaded: Promise<void>;
  index: AvatarIndex = emptyIndex();
  isLoaded = false;
  private lastTime = 0;
  /** Photos of the phone book that were looked at, by local id. */
  readonly phonebookSeen = new Map<string, string>();

  constructor(
    readonly account: string,
    /** The server keeps pictures for this account. */
    public enabled: boolean,
    readonly folder: PictureFolder,
    readonly owner: PictureOwner,
    before: Promise<unknown>,
  ) {
    this.loaded = before.then(() => this.load());
  }

  get lasts(): boolean {
    return this.owned.lasts;
  }

  /** For file names: each one later than the one before. */
  time(): number {
    this.lastTime = Math.max(Date.now(), this.lastTime + 1);
    return this.lastTime;
  }

  contacts(): readonly AvatarContact[] {
    try {
      return this.owner.hooks.contacts?.() ?? [];
    } catch {
      return [];
    }
  }

  /** Of contacts that have an id here and one on the server. */
  ids(): { ridOf: ReadonlyMap<string, string>; lidOf: ReadonlyMap<string, string> } {
    const linked = this.contacts().filter(({ id, remote_id }) => id && remote_id);
    return {
      ridOf: new Map(linked.map(({ id, remote_id }) => [id, remote_id])),
      lidOf: new Map(linked.map(({ id, remote_id }) => [remote_id, id])),
    };
  }

  describe(localId: string | undefined, serverId: string | undefined): string {
    const contact = this.contacts().find(
      ({ id, remote_id }) => (localId && id === localId) || (serverId && remote_id === serverId),
    );
    const { name, uri } = contact ?? {};
    return [name, uri && `<${uri}>`, `(${serverId || `local ${localId}`})`].filter(Boolean).join(' ');
  }

  fileUri(file: string): string {
    return this.folder.path.startsWith('file://')
      ? `${this.folder.path}/${file}`
      : `file://${this.folder.path}/${file}`;
  }

  /** False when the account has left meanwhile. */
  async storeCached(serverId: string, avatar: ServerAvatar & { etag: string }, data: string): Promise<boolean> {
    const { content_type, device_id = null, etag, modified = null, size = null } = avatar;
    const type = plainType(content_type || AVATAR_CONTENT_TYPE);
    const file = `${safeFileName(serverId)}.${safeFileName(etag).slice(0, 40)}.${extensionFor(type)}`;
    await this.folder.write(file, data);
    if (!this.lasts) return false;
    const before = this.index.cache.get(serverId);
    if (before?.file !== file) this.folder.discard(before?.file);
    const entry: AvatarCacheEntry = { file, etag, content_type: type, size, device_id, modified };
    this.index.cache.set(serverId, entry);
    return true;
  }

  /** Whether there was one. */
  dropCached(serverId: string): boolean {
    this.folder.discard(this.index.cache.get(serverId)?.file);
    return this.index.cache.delete(serverId);
  }

  /** Without an entry, what was there goes. */
  setLocal(localId: string, entry?: AvatarLocalEntry): void {
    const before = this.index.local.get(localId);
    if (isPicture(before)) this.folder.discard(before.file);
    if (entry) this.index.local.set(localId, entry);
    else this.index.local.delete(localId);
  }

  /** The photo that it was made from isn't taken in again. */
  phonebookHandled(localId: string, { source, srcHash }: LocalPicture): void {
    if (source === 'phonebook' && srcHash) this.index.state.phonebook.set(localId, srcHash);
  }

  /** Null for a photo that can't be read. */
  async readPhoto(photo: string): Promise<string | null> {
    if (!readablePhoto(photo)) return null;
    try {
      return (await this.owner.hooks.readPhoto?.(photo)) || null;
    } catch {
      return null;
    }
  }

  /** The user has decided otherwise: the photo in the phone book as it is now doesn't come back by itself. */
  async photoVersion({ id, photo }: AvatarContact): Promise<() => void> {
    const data = await this.readPhoto(photo);
    return () => {
      if (!data) return;
      this.index.state.phonebook.set(id, sourceHash(data));
      this.phonebookSeen.set(id, photo);
    };
  }

  /** Forgets a contact that was deleted. */
  async expunge(serverId: string, localId: string): Promise<void> {
    await this.loaded;
    if (!this.lasts) return;
    const hadLocal = this.index.local.has(localId);
    this.setLocal(localId);
    const hadCached = this.dropCached(serverId);
    if (!hadLocal && !hadCached) return;
    this.owner.changed([serverId || localId]);
    await this.folder.save();
  }

  cachedEtags(): { id: string; etag: string }[] {
    return [...this.index.cache].flatMap(([id, { etag }]) => (validName(id) && etag ? { id, etag } : []));
  }

  private async load(): Promise<void> {
    if (!this.lasts) return;
    const index = await this.folder.load(this.account);
    if (!this.lasts) return;
    this.index = index;
    this.isLoaded = true;
    const where = this.enabled ? '' : ' (no account storage, pictures stay local)';
    this.owner.log(`${index.cache.size} cached and ${index.local.size} local pictures of ${this.account}${where}`);
    this.owner.changed([]);
  }
}
