/*
 * Compares the pictures on this phone with the list last heard from the server, and evens out the
 * differences. Passes run one at a time: each takes in phone book photos, marks local pictures for
 * upload, drops cached ones that the server no longer has, and asks for a refetch if some are
 * missing. Where both sides have a picture, the marks of the first sync in the index decide
 * between a plain upload and a question to the user. An answer changes the local entries and leads
 * to another pass.
 */
import type { ServerAvatar, ServerContact } from '../../nuvrartc/types';
import type { AccountPictures } from './AccountPictures';
import { isPending, isPicture, isRemoval, type LocalPicture } from './avatarIndex';
import { takePhoneBookPhotos } from './phoneBookPhotos';
import type { PictureArrivals } from './pictureArrivals';
import { deviceLabel, validName } from './pictureNames';
import type { PictureUploads } from './pictureUploads';
import type { AvatarChoice, AvatarConflictItem } from './types';

/**
 * Ten minutes: the least time between refetches that no news has prompted.
 */
const REFETCH_AFTER_MS = 600_000;
/**
 * The wait before the next try while canAsk answers false.
 */
const ASK_AGAIN_MS = 5000;

/** A contact of the server's address book, as far as its picture goes. */
export type PicturedContact = Pick<ServerContact, 'avatar' | 'id'>;

/** What speaks against what: the pictures of the server, and those of this phone that are not on their way there. */
interface Comparison {
  /** Server ids of contacts whose picture is on its way. */
  busy: Set<string>;
  /** Server id → local id. */
  candidates: Map<string, string>;
}

/** Keeps the pictures here in step with those on the server, and asks the user where both sides have one. */
export class PictureReconcile {
  private isSettled = false;
  private isReconciled = false;
  /**
   * Lets the first refetch through, whatever the clock says.
   */
  private lastRefetch = Number.NEGATIVE_INFINITY;
  /**
   * True from the question until its answer is applied. Meanwhile no second question opens, and
   * the first sync can't be finished.
   */
  private isAsking = false;
  private stopAskingLater: (() => void) | null = null;
  /** Who is in the server's address book, and which pictures it has, as was heard last. */
  private server: { ids: ReadonlySet<string>; pictures: Map<string, ServerAvatar> } | null = null;
  private lane: Promise<void> = Promise.resolve();

  constructor(
    private readonly pictures: AccountPictures,
    private readonly uploads: PictureUploads,
    private readonly arrivals: () => PictureArrivals,
  ) {}

  get hasSettled(): boolean {
    return this.isSettled;
  }

  async settled(contacts: readonly PicturedContact[] | null): Promise<void> {
    await this.pictures.loaded;
    if (!this.pictures.lasts) return;
    this.isSettled = true;
    await this.run(contacts, this.isReconciled ? 'settle' : 'first settle');
    // After the pass, so that entries left pending by earlier failures go out along with those it
    // has just marked. An entry that is already queued isn't queued twice.
    await this.uploads.retry();
  }

  /** The phone book may have new photos, or there is news from the server. */
  async again(reason: string): Promise<void> {
    await this.pictures.loaded;
    // A pass reads the server's list without checking for null, so none is planned before run has
    // set it.
    if (this.server) await this.plan(reason);
  }

  /**
   * Keeps the list current between two full ones. Otherwise a picture just stored would look
   * outdated in the next pass, and a deleted one would look missing.
   */
  heard(serverId: string, avatar: ServerAvatar | null): void {
    if (avatar) this.server?.pictures.set(serverId, avatar);
    else this.server?.pictures.delete(serverId);
  }

  /** Until nobody is left who has two pictures, and no choice. */
  get isFirstSync(): boolean {
    const { first_sync_done, phonebook_first_done } = this.pictures.index.state;
    // A phone book that isn't ready doesn't prolong the first sync; its own mark waits for a pass
    // that finds it ready.
    return !first_sync_done || (!phonebook_first_done && this.isPhonebookReady());
  }

  run(contacts: readonly PicturedContact[] | null, reason: string): Promise<void> {
    if (!contacts) return Promise.resolve();
    // Replaced at once and not in the queue, so a pass that is already waiting works with the
    // newer list. A contact whose avatar has no etag stays in ids, but counts as one without a
    // picture.
    this.server = {
      ids: new Set(contacts.map(({ id }) => id).filter(Boolean)),
      pictures: new Map(contacts.flatMap(({ avatar, id }) => (id && avatar?.etag ? [[id, avatar] as const] : []))),
    };
    return this.plan(reason);
  }

  private plan(reason: string): Promise<void> {
    const { owner } = this.pictures;
    // The catch keeps a failed pass from blocking those queued behind it.
    this.lane = this.lane
      .then(() => this.reconcile(reason))
      .catch((error: Error) => owner.log(`Unexpected error: ${error.stack ?? error.message}`));
    return this.lane;
  }

  /** Another device says that it has changed a picture, so this needs no patience. */
  refetch(reason: string, isNews = false): void {
    const now = Date.now();
    // News skips the wait but still sets lastRefetch: after news at minute 0, an ordinary refetch
    // at minute 5 is left out, and one at minute 10 goes ahead.
    if (!isNews && now - this.lastRefetch < REFETCH_AFTER_MS) return;
    this.lastRefetch = now;
    this.pictures.owner.log(`Refetching the addressbook: ${reason}`);
    try {
      this.pictures.owner.hooks.refetch?.(reason);
    } catch {} // the next one will do
  }

  private async reconcile(reason: string): Promise<void> {
    const { enabled, folder, index, owner } = this.pictures;
    if (!this.pictures.lasts || !enabled) return;
    // Read once for the whole pass. If the phone book becomes ready later on, its photos haven't
    // been gone through, and its first sync mustn't be marked as done at the end.
    const isPhonebookReady = this.isPhonebookReady();
    // Comes before the comparison, so that new photos are candidates in this same pass.
    if (isPhonebookReady) await takePhoneBookPhotos(this.pictures, this.server!.ids);
    if (!this.pictures.lasts) return;

    const { ids, pictures: served } = this.server!; // there may be news since
    const { busy, candidates } = this.compare(ids);
    // Collected here and sent after the save below, so that the pending marks are stored before
    // anything leaves.
    const outgoing = new Map<string, string>();
    // Moves a contact from the candidates to the busy ones, so that the steps below leave its
    // cached copy alone. A Map may lose the current entry during a loop over it without others
    // being skipped.
    const promote = (serverId: string, localId: string, why: string): void => {
      index.local.set(localId, { ...(index.local.get(localId) as LocalPicture), pending: true });
      outgoing.set(localId, why);
      busy.add(serverId);
      candidates.delete(serverId);
    };
    // What isn't promoted here has a picture on both sides and no choice yet. With first_sync_done
    // set and phonebook_first_done not, a picture chosen by the user goes out, while one from the
    // phone book waits for an answer.
    for (const [serverId, localId] of candidates) {
      const { source } = index.local.get(localId) as LocalPicture;
      const isFromPhonebook = source === 'phonebook';
      const { first_sync_done, phonebook_first_done } = index.state;
      if (!served.has(serverId)) promote(serverId, localId, 'set on this device, none on the server');
      else if (isFromPhonebook && phonebook_first_done)
        promote(serverId, localId, 'phonebook photo, newer than the server');
      else if (!isFromPhonebook && first_sync_done) promote(serverId, localId, 'set on this device, not uploaded yet');
    }

    const missing = this.follow(served, busy);
    // Busy contacts are spared: their change is still to be settled with the server, and the
    // cached copy stays until then.
    const dropped = [...index.cache.keys()].filter((id) => !busy.has(id) && !served.has(id));
    for (const id of dropped) this.pictures.dropCached(id);
    this.isReconciled = true;
    const counts = `${served.size} on the server, ${index.cache.size} cached, ${missing.length} missing, ${dropped.length} dropped`;
    owner.log(`${reason}: ${counts}`);
    if (dropped.length > 0) owner.changed(dropped);
    await folder.save();
    // Not awaited, as uploads have their own queue and would hold up the next pass.
    for (const [localId, why] of outgoing) void this.uploads.send(localId, why);
    if (!this.pictures.lasts) return;
    if (missing.length > 0) this.refetch(`${missing.length} picture${missing.length === 1 ? '' : 's'} missing`);
    // Among hundreds of pictures, the one that is to be asked about may not be written yet.
    const isHere = (id: string): boolean => index.cache.get(id)?.etag === served.get(id)?.etag;
    // The first sync may end only when the server's picture is here for each remaining candidate.
    // Until then conflicts() leaves that contact out, and with the mark set too early the next
    // pass would upload the phone's picture without asking.
    if (this.conflicts().length > 0) this.ask();
    else if (!this.isAsking && [...candidates.keys()].every(isHere)) await this.finishFirstSync(isPhonebookReady);
  }

  private compare(onServer: ReadonlySet<string>): Comparison {
    const { ridOf } = this.pictures.ids();
    const busy = new Set<string>();
    const candidates = new Map<string, string>();
    for (const [localId, entry] of this.pictures.index.local) {
      // A removal carries its server id, so it still counts as busy when the contact has no
      // mapping any more.
      const serverId = ridOf.get(localId) ?? (isRemoval(entry) ? entry.remoteId : undefined);
      if (!serverId) continue;
      // A pending entry is busy even if the server's list lacks the contact. The others need a
      // contact on the server to be compared with.
      if (isPending(entry)) busy.add(serverId);
      else if (validName(serverId) && onServer.has(serverId)) candidates.set(serverId, localId);
    }
    return { busy, candidates };
  }

  /** Answers whose picture isn't here. */
  private follow(served: ReadonlyMap<string, ServerAvatar>, busy: ReadonlySet<string>): string[] {
    const { cache } = this.pictures.index;
    const missing: string[] = [];
    for (const [id, { device_id = null, etag, modified = null }] of served) {
      if (busy.has(id)) continue;
      const cached = cache.get(id);
      // With the same etag only the device and the time are refreshed, and the file stays. A
      // different etag means missing, unless that picture is already underway.
      if (cached?.etag === etag) cache.set(id, { ...cached!, device_id, modified });
      else if (this.arrivals().etagOf(id) !== etag) missing.push(id);
    }
    return missing;
  }

  private isPhonebookReady(): boolean {
    try {
      // Without the hook, or if it throws, the phone book counts as ready, so that the first sync
      // isn't held up for good.
      return this.pictures.owner.hooks.phonebookReady?.() ?? true;
    } catch {
      return true;
    }
  }

  private async finishFirstSync(isPhonebookReady: boolean): Promise<void> {
    const { folder, index, owner } = this.pictures;
    const { state } = index;
    // The marks keep the time at which they were first set. Comparing them with the old values
    // spares a save when neither is new.
    const before = [state.first_sync_done, state.phonebook_first_done];
    if (!state.first_sync_done) owner.log('The first sync of pictures is done');
    if (!state.phonebook_first_done && isPhonebookReady) owner.log('The first sync of phonebook photos is done');
    state.first_sync_done ??= Date.now();
    if (isPhonebookReady) state.phonebook_first_done ??= Date.now();
    if (before[0] !== state.first_sync_done || before[1] !== state.phonebook_first_done) await folder.save();
  }

  /** Whoever has two pictures now, and no choice. */
  private conflicts(): AvatarConflictItem[] {
    const { index, owner } = this.pictures;
    const items = this.pictures.contacts().flatMap((contact): AvatarConflictItem[] => {
      const { id, name, remote_id, uri } = contact;
      const [cached, entry] = [index.cache.get(remote_id), index.local.get(id)];
      if (!isPicture(entry) || entry.pending || !cached) return [];
      if (cached.etag !== this.server?.pictures.get(remote_id)?.etag) return []; // the newer one is on its way here
      // The later picture is the default. With setAt at 2000 that is the local one against a
      // modified of 1500 or null, and the server's against 2000, since a tie goes to the server.
      return [
        {
          contactId: remote_id,
          localId: id,
          name: name || uri || remote_id,
          detail: uri,
          serverPhoto: this.pictures.fileUri(cached.file),
          serverDevice: deviceLabel(cached.device_id, owner.deviceId),
          serverTime: cached.modified,
          localPhoto: this.pictures.fileUri(entry.file),
          localTime: entry.setAt || null,
          localSource: entry.source === 'phonebook' ? 'phonebook' : 'editor',
          default: entry.setAt > (cached.modified ?? 0) ? 'local' : 'server',
        },
      ];
    });
    const order = (one: AvatarConflictItem, other: AvatarConflictItem): number =>
      one.name.toLowerCase().localeCompare(other.name.toLowerCase());
    // Several local contacts can share a server id. The Map keeps the last item for each, so
    // nobody is asked about twice in one question.
    return [...new Map(items.map((item) => [item.contactId, item])).values()].sort(order);
  }

  private ask(): void {
    const { hooks } = this.pictures.owner;
    if (this.isAsking || !this.pictures.lasts || !hooks.askConflicts) return;
    // Drops a timer that is still waiting, so that repeated calls don't pile up.
    this.stopAskingLater?.();
    this.stopAskingLater = null;
    if (hooks.canAsk?.() === false) {
      this.stopAskingLater = this.pictures.owned.after(ASK_AGAIN_MS, () => this.ask());
      return;
    }
    const items = this.conflicts();
    // The conflicts may have been settled while the timer ran. Another pass then gives the first
    // sync its chance to finish.
    if (items.length === 0) return void this.again('nothing left to ask');
    void this.putQuestion(items);
  }

  /** The answer may take days. Others may turn up meanwhile: they are asked about next. */
  private async putQuestion(items: readonly AvatarConflictItem[]): Promise<void> {
    const { hooks } = this.pictures.owner;
    this.isAsking = true;
    let isDecided = false;
    try {
      isDecided = await this.apply(items, await hooks.askConflicts!(items));
    } catch (error) {
      this.pictures.owner.log(`Choice failed: ${(error as Error).message}`);
    }
    // Cleared before the next pass, which could otherwise neither ask about newcomers nor finish
    // the first sync.
    this.isAsking = false;
    // Without a decision no pass follows, so the same question doesn't come back at once.
    if (isDecided) await this.again('choice made');
  }

  /** Answers whether anything was chosen. */
  private async apply(items: readonly AvatarConflictItem[], choice: AvatarChoice): Promise<boolean> {
    const { folder, index, owner } = this.pictures;
    if (!this.pictures.lasts) return false;
    const decided: Record<'server' | 'local', AvatarConflictItem[]> = { server: [], local: [] };
    for (const item of items) {
      const side = choice[item.contactId];
      const entry = index.local.get(item.localId);
      // The answer may be old: contacts without a usable choice, and those whose local picture has
      // gone since, are left as they are.
      if ((side !== 'server' && side !== 'local') || !isPicture(entry)) continue;
      decided[side].push(item);
      // Besides queuing it for upload, the pending mark keeps arriving server pictures from being
      // stored for this contact.
      if (side === 'local') index.local.set(item.localId, { ...entry, pending: true });
      else {
        this.pictures.phonebookHandled(item.localId, entry);
        this.pictures.setLocal(item.localId);
      }
    }
    const all = [...decided.server, ...decided.local];
    if (all.length === 0) return false;
    owner.log(`Kept ${decided.server.length} from the server and ${decided.local.length} from this device`);
    owner.changed(all.map(({ contactId }) => contactId));
    await folder.save();
    for (const { localId } of decided.local) void this.uploads.send(localId, 'kept over the server picture');
    return true;
  }
}
