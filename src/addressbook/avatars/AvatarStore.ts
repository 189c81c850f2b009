/*
 * Decides which picture a contact shows, and passes edits, server news and phonebook changes to
 * the helpers that store and send them. A signed-in account has one Bound set of such helpers,
 * which setAccount swaps; without one, reads answer null and edits answer false. Reads such as
 * photoFor and info are synchronous and look only at a loaded index, while edits wait for it.
 * Setting a picture writes the file, then the index, then tells the listeners, then uploads. Edits
 * check pictures.lasts again after waiting, because the account may have been left meanwhile.
 */
import type { ServerPicture } from '../../nuvrartc/types';
import { AccountPictures, type PictureOwner } from './AccountPictures';
import { type AvatarCacheEntry, isPending, isPicture, isRemoval, type LocalPicture } from './avatarIndex';
import { PictureArrivals } from './pictureArrivals';
import { PictureFolder, type PictureFiles } from './PictureFolder';
import {
  accountFolder,
  AVATARS_NAMESPACE,
  deviceLabel,
  parseStorageChanged,
  safeFileName,
  validName,
} from './pictureNames';
import { type PicturedContact, PictureReconcile } from './pictureReconcile';
import { PictureUploads } from './pictureUploads';
import type { AvatarContact, AvatarHooks } from './types';

/** Where a contact's picture comes from. */
export interface AvatarInfo {
  source: 'pending' | 'server' | 'local';
  label: string;
  /** Milliseconds since 1970. */
  modified: number | null;
  /**
   * Present only when the source is the server; the two kinds made here carry none.
   */
  deviceId?: string | null;
}

export interface AvatarStoreOptions {
  files: PictureFiles;
  rootDir: string;
}

/**
 * An empty list of ids names no contact in particular, as when an account is bound or left, so a
 * listener has to look at everything again.
 */
type Changed = (ids: readonly string[], version: number) => void;

/** All that lasts as long as an account is signed in. */
interface Bound {
  pictures: AccountPictures;
  uploads: PictureUploads;
  arrivals: PictureArrivals;
  reconcile: PictureReconcile;
  /** What the user chooses and takes away, in that order. */
  edits: Promise<unknown>;
}

/**
 * The pictures of contacts: those that the server has, and those made here until it has them too. Views ask at once, and
 * are told when something has changed.
 */
export class AvatarStore implements PictureOwner {
  deviceId: string | null = null;
  deviceName: string | null = null;
  hooks: Partial<AvatarHooks> = {};
  /** Grows with each change. */
  version = 0;
  private readonly listeners = new Set<Changed>();
  /**
   * Methods that wait and then go on keep their own reference to it, since another account may
   * take its place meanwhile.
   */
  private bound: Bound | null = null;
  /** Done when nobody writes for an account any more that has left. */
  private left: Promise<unknown> = Promise.resolve();
  private writeLog: (line: string) => void = () => undefined;

  /**
   * Asked anew by bind and forget, so the files and the root folder needn't be known when the
   * store is made.
   */
  constructor(private readonly options: () => AvatarStoreOptions) {}

  configure(given: Partial<AvatarHooks>): void {
    Object.assign(this.hooks, given);
  }

  logTo(writeLog: (line: string) => void): void {
    this.writeLog = writeLog;
  }

  /**
   * The returned function ends the subscription. The set holds a function once, so one that
   * subscribes twice is called once and is gone after a single unsubscribe.
   */
  subscribe(listener: Changed): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  get account(): string | null {
    return this.bound?.pictures.account ?? null;
  }

  get loaded(): boolean {
    return this.bound?.pictures.isLoaded ?? false;
  }

  /** `keepsPictures`: the server does, for this account. Done when its pictures are known. */
  async setAccount(address: string | null, keepsPictures: boolean): Promise<void> {
    // Spellings that differ in case or outer spaces count as one account; null and blank both mean
    // that nobody is signed in.
    const account = (address ?? '').trim().toLowerCase();
    const present = this.bound?.pictures;
    if (!account) return this.reset();
    // The same account keeps its helpers and its queued edits. A different one is bound only after
    // leave(), because bind hands the updated this.left to the new AccountPictures.
    if (present?.account !== account) {
      this.leave();
      this.bound = this.bind(account, keepsPictures);
      this.changed([]);
    } else if (present.enabled !== keepsPictures) {
      // Switched in place, without binding again, so the loaded index and the pictures on screen
      // stay.
      present.enabled = keepsPictures;
      this.log(`Account storage for ${account} ${keepsPictures ? 'enabled' : 'disabled, pictures stay local'}`);
    }
    // The promise is picked before the wait begins, so this waits for the account just handled
    // even if another replaces it in the meantime.
    await this.bound!.pictures.loaded;
  }

  /** Nobody is signed in. What is on the phone stays. */
  reset(): void {
    this.leave();
    this.changed([]);
  }

  /** Deletes what the phone has of an account, or of all. */
  async forget(account: string | null): Promise<void> {
    const { files, rootDir } = this.options();
    // Signing out comes first: leave() puts the folder's running save into this.left, and the wait
    // below keeps that save from writing into a folder that has just been deleted.
    if (account === null || account.trim().toLowerCase() === this.account) this.reset();
    await this.left;
    const folder = account === null ? rootDir : `${rootDir}/${accountFolder(account.trim().toLowerCase())}`;
    await files.remove(folder).catch(() => undefined); // there may be none
  }

  /**
   * Null also while the index is still being read, not only when the contact has no picture.
   */
  photoFor(contact: Partial<AvatarContact> | null | undefined): string | null {
    const { file } = this.shown(contact) ?? {};
    return file ? this.bound!.pictures.fileUri(file) : null;
  }

  info(contact: Partial<AvatarContact> | null | undefined): AvatarInfo | null {
    const shown = this.shown(contact);
    if (!shown) return null;
    // An etag marks an entry of the server's cache; what was made here is told apart by lacking
    // one.
    if ('etag' in shown) {
      const { device_id: deviceId, modified } = shown;
      return { source: 'server', label: deviceLabel(deviceId, this.deviceId), modified, deviceId };
    }
    // A setAt of 0 counts as unknown and becomes null.
    const modified = shown.setAt || null;
    return shown.pending
      ? { source: 'pending', label: 'Set on this device, not uploaded yet', modified }
      : { source: 'local', label: 'Set on this device', modified };
  }

  /** Those that needn't be fetched. Known once the index is read. */
  async cachedEtags(): Promise<{ id: string; etag: string }[]> {
    const { bound } = this;
    await bound?.pictures.loaded;
    return bound?.arrivals.etags() ?? [];
  }

  async expunge(serverId: string, localId: string): Promise<void> {
    await this.bound?.pictures.expunge(serverId, localId);
  }

  async applyAvatars(events: readonly ServerPicture[]): Promise<void> {
    await this.bound?.arrivals.take(events);
  }

  /** The server's address book has been applied whole. */
  async onSettled(contacts: readonly PicturedContact[] | null): Promise<void> {
    await this.bound?.reconcile.settled(contacts);
  }

  async phonebookChanged(): Promise<void> {
    await this.bound?.reconcile.again('phonebook photos');
  }

  async retryPending(): Promise<void> {
    await this.bound?.uploads.retry();
  }

  async onRegistered(): Promise<void> {
    // Registering retries nothing before reconcile.hasSettled is true; the retry is then left to
    // other callers.
    if (this.bound?.reconcile.hasSettled) await this.retryPending();
  }

  /** Answers whether the picture was taken. */
  async setPicture(contact: AvatarContact, jpegBase64: string): Promise<boolean> {
    if (!contact.id || !jpegBase64) return false;
    return this.edit(async ({ pictures, uploads }) => {
      const setAt = pictures.time();
      // The time goes into the name too, so a choice made at another moment gets a file of its
      // own, and the old file stays whole while the index still names it.
      const file = `local-${safeFileName(contact.id)}-${setAt}.jpg`;
      await pictures.folder.write(file, jpegBase64);
      // Looking up the version may take a while, so it only hands back a function; the version is
      // noted below, once the account is known to last.
      const noteVersion = await pictures.photoVersion(contact);
      if (!pictures.lasts) return false;
      noteVersion();
      // Pending only while the server keeps pictures for this account. A pending picture goes
      // before the server's in shown(), so the user's choice appears at once.
      pictures.setLocal(contact.id, { file, userSet: true, pending: pictures.enabled, setAt });
      await pictures.folder.save(); // what shows is there after a crash too
      // Listeners hear the server's id where there is one, otherwise the local id.
      this.changed([contact.remote_id || contact.id]);
      // Not awaited: true means that the picture is kept here, whatever becomes of the upload.
      if (pictures.enabled) void uploads.send(contact.id, 'set in the contact editor');
      else this.log(`The picture of ${pictures.describe(contact.id, contact.remote_id)} stays on this device`);
      return true;
    });
  }

  /** Answers whether there is none any more. */
  async clearPicture(contact: AvatarContact): Promise<boolean> {
    if (!contact.id) return false;
    return this.edit(async ({ pictures, uploads }) => {
      const entry = pictures.index.local.get(contact.id);
      const isFromPhonebook = isPicture(entry) && entry.source === 'phonebook';
      // A phonebook picture is noted as handled through its own entry, which is at hand, so only
      // the other case has to wait for photoVersion.
      const noteVersion = isFromPhonebook
        ? () => pictures.phonebookHandled(contact.id, entry)
        : await pictures.photoVersion(contact);
      if (!pictures.lasts) return false;
      noteVersion();
      const remoteId = validName(contact.remote_id) ? contact.remote_id : '';
      const hasToTell = pictures.enabled && remoteId !== '';
      // A removal that the server has to hear of stays in the index as a marker with the remote
      // id. It outlives a restart, and makes shown() answer null. With storage off or no valid
      // remote id there is nobody to tell, so no marker is set.
      pictures.setLocal(contact.id, hasToTell ? { deletePending: true, remoteId } : undefined);
      pictures.dropCached(remoteId);
      this.log(`Removed the picture of ${pictures.describe(contact.id, remoteId)}`);
      await pictures.folder.save();
      this.changed([remoteId || contact.id]);
      if (hasToTell) void uploads.send(contact.id, 'removed');
      return true;
    });
  }

  /** Another device has changed something in the account's storage on the server. */
  async handleChanged(content: string, account: string | null): Promise<void> {
    const change = parseStorageChanged(content);
    if (!change) return this.log('Cannot parse a storage change');
    const { device_id, etag, id, namespace, op } = change;
    const { bound } = this;
    // A change that this device made itself is skipped; one that names no device is treated as
    // coming from elsewhere.
    if (!bound || namespace !== AVATARS_NAMESPACE || (device_id && device_id === this.deviceId)) return;
    // A change without an account is let through. One that names an account must match
    // this.account, which is held in lower case.
    if ((account && account.toLowerCase() !== this.account) || !validName(id)) return;
    const { arrivals, pictures, reconcile } = bound;
    await pictures.loaded;
    // Storage may have been switched off, or the account left, during the wait above.
    if (!pictures.lasts || !pictures.enabled) return;
    const who = deviceLabel(device_id, this.deviceId).toLowerCase();
    if (op === 'put') {
      // The etag is already known here, so there is nothing to fetch.
      if (etag && arrivals.etagOf(id) === etag) return;
      this.log(`${pictures.describe(undefined, id)} replaced by ${who}`);
      return reconcile.refetch(`avatar ${id} changed elsewhere`, true);
    }
    // Whatever isn't a put is handled as a deletion from here on.
    const entry = pictures.index.local.get(pictures.ids().lidOf.get(id) ?? '');
    // A picture made here that is still to be uploaded outlasts a deletion elsewhere; the cache is
    // left alone too.
    if (isPicture(entry) && isPending(entry)) return;
    this.log(`${pictures.describe(undefined, id)} deleted by ${who}`);
    reconcile.heard(id, null);
    // When nothing was cached, no view has to change and the index needs no writing.
    if (!pictures.dropCached(id)) return;
    this.changed([id]);
    await pictures.folder.save();
  }

  log(text: string): void {
    this.writeLog(`[avatar] ${text}`);
  }

  changed(ids: readonly string[]): void {
    // Raised before the listeners run, so one that reads the store's version finds the number it
    // was given.
    this.version += 1;
    for (const listener of this.listeners) {
      try {
        listener(ids, this.version);
      } catch {} // the others still want to know
    }
  }

  private bind(account: string, keepsPictures: boolean): Bound {
    const { files, rootDir } = this.options();
    const path = `${rootDir}/${accountFolder(account)}/avatars`;
    const folder = new PictureFolder(files, path, (text) => this.log(text));
    const pictures = new AccountPictures(account, keepsPictures, folder, this, this.left);
    const uploads = new PictureUploads(pictures);
    // The reconciler and the arrivals need each other. The reconciler gets a function because
    // arrivals doesn't exist yet; calling it inside the constructor would throw.
    const reconcile: PictureReconcile = new PictureReconcile(pictures, uploads, () => arrivals);
    const arrivals = new PictureArrivals(pictures, uploads, {
      heard: (serverId, avatar) => reconcile.heard(serverId, avatar),
      arrived: () => void (reconcile.isFirstSync && reconcile.again('pictures arrived')),
    });
    return { pictures, uploads, arrivals, reconcile, edits: Promise.resolve() };
  }

  private leave(): void {
    const { bound } = this;
    if (!bound) return;
    bound.pictures.owned.release();
    // Earlier waits are kept as well, so leaving two accounts in quick succession doesn't lose
    // sight of the first one's save.
    this.left = Promise.all([this.left, bound.pictures.folder.idle()]);
    this.bound = null;
  }

  private edit(work: (bound: Bound) => Promise<boolean>): Promise<boolean> {
    const { bound } = this;
    if (!bound) return Promise.resolve(false);
    // Edits run one at a time in the order of the calls, so a picture chosen and at once removed
    // ends up removed. An error thrown by the work is logged and becomes false, so the edits
    // queued behind it still run.
    const edit = bound.edits.then(async () => {
      await bound.pictures.loaded;
      if (!bound.pictures.lasts) return false;
      try {
        return await work(bound);
      } catch (error) {
        this.log(`Unexpected error: ${(error as Error).stack ?? (error as Error).message}`);
        return false;
      }
    });
    bound.edits = edit;
    return edit;
  }

  /** What the user has just done comes first, then what the server has, then what stays on this phone. */
  private shown(contact: Partial<AvatarContact> | null | undefined): AvatarCacheEntry | LocalPicture | null {
    const { index, isLoaded } = this.bound?.pictures ?? {};
    if (!contact || !index || !isLoaded) return null;
    const entry = index.local.get(contact.id ?? '');
    // A removal hides the server's picture even if one is still cached or arrives again.
    if (isRemoval(entry)) return null;
    if (isPicture(entry) && entry.pending) return entry;
    const cached = index.cache.get(contact.remote_id ?? '');
    if (cached) return cached;
    return isPicture(entry) ? entry : null;
  }
}
