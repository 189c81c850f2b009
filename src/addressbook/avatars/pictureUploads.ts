/*
 * Sends pending pictures and removals through the sendAvatar hook, one after the other on a
 * promise chain. A queued item is just a local id; its entry is read from the index when its turn
 * comes, so the latest state counts. Each request is kept in awaiting, where the code that handles
 * the server's events finds it and takes it out. A successful send doesn't clear the pending mark:
 * that is left to the answer, and retry goes by the mark.
 */
import type { PictureChange } from '../../nuvrartc/types';
import type { AccountPictures } from './AccountPictures';
import { isPending, isPicture, isRemoval } from './avatarIndex';
import { AVATAR_CONTENT_TYPE, validName } from './pictureNames';

/**
 * How long an unanswered request holds back the next one for the same server id.
 */
const FRESH_MS = 60_000;

/** What the server is still to answer. */
export interface PictureRequest {
  lid: string;
  kind: 'put' | 'remove';
  /** That was sent. */
  file?: string;
  reason: string;
  at: number;
}

/** Brings pictures to the server, and removals, one at a time. What doesn't arrive stays pending, and goes out again. */
export class PictureUploads {
  /** By server id. */
  readonly awaiting = new Map<string, PictureRequest>();
  private readonly queued = new Set<string>();
  private lane: Promise<void> = Promise.resolve();

  constructor(private readonly pictures: AccountPictures) {}

  /** The contact's picture, or its removal, as it is when its turn comes. Done when it has left, or can't now. */
  send(localId: string, reason: string): Promise<void> {
    // One turn is enough, since the waiting one will read the newest entry anyway.
    if (this.queued.has(localId)) return this.lane;
    this.queued.add(localId);
    this.lane = this.lane.then(async () => {
      // Taken out before the work starts, so that a change made during the upload can get a turn
      // of its own.
      this.queued.delete(localId);
      if (!this.pictures.lasts || !this.pictures.enabled) return;
      try {
        const entry = this.pictures.index.local.get(localId);
        if (isRemoval(entry)) await this.remove(entry.remoteId, localId);
        else await this.upload(localId, reason);
      } catch (error) {
        this.pictures.owner.log(`Unexpected error: ${(error as Error).stack ?? (error as Error).message}`);
      }
    });
    return this.lane;
  }

  async retry(): Promise<void> {
    await this.pictures.loaded;
    const { enabled, index, lasts } = this.pictures;
    if (!lasts || !enabled) return;
    const pending = [...index.local].filter(([, entry]) => isPending(entry));
    await Promise.all(pending.map(([id]) => this.send(id, 'retry')));
  }

  private async upload(lid: string, reason: string): Promise<void> {
    const { folder, index, owner } = this.pictures;
    const entry = index.local.get(lid);
    const serverId = this.pictures.ids().ridOf.get(lid);
    if (!isPicture(entry) || !entry.pending || !validName(serverId) || this.isFresh(serverId)) return;
    const { file } = entry;
    const data = await folder.read(file);
    // Compared by identity, which also notices an entry replaced by a similar one during the read.
    if (!this.pictures.lasts || index.local.get(lid) !== entry) return; // another one has its own turn
    if (data === null) {
      owner.log(`The picture of ${this.pictures.describe(lid, serverId)} is gone from this device`);
      // Without its file the entry could never be sent, and would come up again at each retry.
      this.pictures.setLocal(lid);
      owner.changed([serverId]);
      return folder.save();
    }
    const request: PictureRequest = { lid, kind: 'put', file, reason, at: Date.now() };
    if (await this.ask(serverId, request, { data, contentType: AVATAR_CONTENT_TYPE, ...this.device() })) return;
    owner.log(`Upload of ${this.pictures.describe(lid, serverId)} postponed (${reason}), retried later`);
  }

  private async remove(serverId: string, lid: string): Promise<void> {
    if (!validName(serverId) || this.isFresh(serverId)) return;
    const request: PictureRequest = { lid, kind: 'remove', reason: 'removed', at: Date.now() };
    if (await this.ask(serverId, request, { remove: true, ...this.device() })) return;
    this.pictures.owner.log(`Cannot delete avatar ${serverId} now, retried later`);
  }

  private async ask(serverId: string, request: PictureRequest, payload: PictureChange): Promise<boolean> {
    // Set before sending, because the server's answer may come in before the hook's promise
    // settles.
    this.awaiting.set(serverId, request);
    const isSent = await this.post(serverId, payload);
    // After a failed send nothing is to be waited for, and a leftover request would hold back the
    // next try. A newer one in its place stays.
    if (!isSent && this.awaiting.get(serverId) === request) this.awaiting.delete(serverId);
    return isSent;
  }

  private async post(serverId: string, payload: PictureChange): Promise<boolean> {
    const { hooks, log } = this.pictures.owner;
    try {
      // A missing hook gives undefined, which counts as not sent.
      return Boolean(await hooks.sendAvatar?.(serverId, payload));
    } catch (error) {
      log(`Cannot send the avatar of ${serverId}: ${(error as Error).message}`);
      return false;
    }
  }

  private device(): { deviceId: string | null; deviceName?: string } {
    const { deviceId, deviceName } = this.pictures.owner;
    return { deviceId, ...(deviceName ? { deviceName } : {}) };
  }

  private isFresh(serverId: string): boolean {
    const request = this.awaiting.get(serverId);
    // A request made at 1000 holds back others up to 60,999; from 61,000 on it counts as lost, and
    // a new one may replace it.
    return request !== undefined && Date.now() - request.at < FRESH_MS;
  }
}
