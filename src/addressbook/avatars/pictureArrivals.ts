/*
 * Applies the avatar events of the server: answers to this phone's own requests, and pictures that
 * were changed elsewhere. Batches queue up on a promise chain, and within a batch each event is
 * treated as an answer with a code, as the confirmation of an upload, or as a picture to store.
 * Answers find their request by server id in the awaiting map, which is shared with the uploads.
 * The index is saved once for a batch, and only if something changed.
 */
import type { ServerAvatar, ServerPicture } from '../../nuvrartc/types';
import type { AccountPictures } from './AccountPictures';
import { isPending, isPicture, isRemoval } from './avatarIndex';
import { validName } from './pictureNames';
import type { PictureRequest, PictureUploads } from './pictureUploads';

/**
 * Codes that end an upload for good: the waiting picture is given up. With other codes it stays
 * pending.
 */
const refusals: Record<number, string> = {
  413: 'The picture is too large for the server',
  507: 'The account storage on the server is full',
};

/** Takes over what the server sends: one picture after the other, since other files of the phone wait for each write. */
export class PictureArrivals {
  /** By server id: not written yet, and still not to be asked for again. */
  private readonly underway = new Map<string, string>();
  /**
   * The tail of the queue, to which the next batch is chained.
   */
  private lane: Promise<void> = Promise.resolve();

  constructor(
    private readonly pictures: AccountPictures,
    private readonly uploads: PictureUploads,
    private readonly listener: {
      /** What the server has of a contact now. */
      heard(serverId: string, avatar: ServerAvatar | null): void;
      /** Pictures of others than this phone have come. */
      arrived(): void;
    },
  ) {}

  /** What is here, or nearly. */
  etagOf(serverId: string): string | undefined {
    // An etag underway wins over the cached one, which it is about to replace.
    return this.underway.get(serverId) ?? this.pictures.index.cache.get(serverId)?.etag;
  }

  etags(): { id: string; etag: string }[] {
    const all = new Map(this.pictures.cachedEtags().map(({ etag, id }) => [id, etag]));
    // Put in last, so these replace cached etags: if a contact is cached with etag 1 while 2 is
    // underway, the list has it once, with 2.
    for (const [id, etag] of this.underway) all.set(id, etag);
    return [...all].map(([id, etag]) => ({ id, etag }));
  }

  take(events: readonly ServerPicture[]): Promise<void> {
    const known = events.filter(({ id }) => validName(id));
    // Set at once and not in the queue, so that a picture still waiting for its turn already
    // counts as here and isn't reported missing.
    for (const { avatar, data, id } of known) if (data && avatar.etag) this.underway.set(id, avatar.etag);
    this.lane = this.lane.then(async () => {
      await this.pictures.loaded;
      await this.apply(known);
    });
    return this.lane;
  }

  private async apply(events: readonly ServerPicture[]): Promise<void> {
    const { folder, owner } = this.pictures;
    const { lidOf } = this.pictures.ids();
    const changed: string[] = [];
    let stored = 0;
    for (const event of events) {
      if (!this.pictures.lasts) return;
      const { avatar, id } = event;
      // A failure costs this event alone; the loop goes on with the next.
      const became = await this.applyOne(event, lidOf.get(id)).catch((error: Error) => {
        owner.log(`Unexpected error: ${error.stack ?? error.message}`);
        return null;
      });
      // A later batch may have noted a newer etag for the contact meanwhile, and that one has to
      // stay.
      if (this.underway.get(id) === avatar.etag) this.underway.delete(id);
      if (became) changed.push(id);
      if (became === 'stored') stored += 1;
    }
    if (changed.length === 0 || !this.pictures.lasts) return;
    owner.changed(changed);
    await folder.save();
    // Confirmed uploads are in changed but not in stored, so they alone don't set off arrived.
    if (stored === 0) return;
    owner.log(`Stored ${stored} picture${stored === 1 ? '' : 's'} from the server`);
    this.listener.arrived();
  }

  /** Null when it changes nothing. */
  private async applyOne(event: ServerPicture, lid: string | undefined): Promise<'answered' | 'stored' | null> {
    const { avatar, id } = event;
    const request = this.uploads.awaiting.get(id);
    if (avatar.code) {
      if (!request) return null;
      // Taken out whatever the code is, so that the next try isn't held back as if an answer were
      // still due.
      this.uploads.awaiting.delete(id);
      this.outcome(id, request, avatar.code, avatar.error);
      return 'answered';
    }
    // The device id tells the phone's own picture from one that another device put there at the
    // same time. The latter is treated as an ordinary arrival, and the request stays open.
    if (request?.kind === 'put' && avatar.device_id === this.pictures.owner.deviceId)
      return (await this.confirm(event, request)) ? 'answered' : null;
    return (await this.store(event, request?.lid ?? lid)) ? 'stored' : null;
  }

  private async store({ avatar, data, id }: ServerPicture, lid: string | undefined): Promise<boolean> {
    const { etag } = avatar;
    const { cache, local } = this.pictures.index;
    // A contact with an upload or a removal still pending doesn't get the server's picture, which
    // would be replaced by that change anyway.
    if (!data || !etag || cache.get(id)?.etag === etag || (lid && isPending(local.get(lid)))) return false;
    // Told before the write, so that a comparison made during it already reckons with the new
    // etag.
    this.listener.heard(id, avatar);
    return this.pictures.storeCached(id, { ...avatar, etag }, data);
  }

  /** The server has what this phone has sent. If the user has chosen another picture since, that one is still to go. */
  private async confirm({ avatar, data, id }: ServerPicture, request: PictureRequest): Promise<boolean> {
    const { etag } = avatar;
    this.listener.heard(id, avatar);
    // The phone's own copy is given up only after storeCached has reported success. Until then the
    // entry stays pending.
    if (!data || !etag || !(await this.pictures.storeCached(id, { ...avatar, etag }, data))) return false;
    // Compared by identity, since a newer request for the same contact may have taken this place
    // during the write.
    if (this.uploads.awaiting.get(id) === request) this.uploads.awaiting.delete(id);
    this.giveUp(request);
    const whose = this.pictures.describe(request.lid, id);
    this.pictures.owner.log(
      `Uploaded the picture of ${whose}: ${request.reason}, ${avatar.size ?? '?'} bytes, ${etag}`,
    );
    return true;
  }

  private outcome(id: string, request: PictureRequest, code: number, error = ''): void {
    const { index, owner } = this.pictures;
    const { kind, lid, reason } = request;
    const whose = this.pictures.describe(lid, id);
    if (kind === 'remove') {
      // 404 counts as done as well: the server has no picture, which is what was wanted.
      if (code !== 204 && code !== 404) return owner.log(`${whose} not deleted: ${code}, retried later`);
      owner.log(`Deleted the picture of ${whose}`);
      // If the user has chosen a new picture since the removal went out, the entry is no removal
      // any more and stays.
      if (isRemoval(index.local.get(lid))) this.pictures.setLocal(lid);
      this.pictures.dropCached(id);
      this.listener.heard(id, null);
      return;
    }
    const refusal = refusals[code];
    if (!refusal) return owner.log(`${whose} not uploaded (${reason}): ${code} ${error}, retried later`);
    owner.log(`The server refuses the picture of ${whose}: ${code}`);
    this.giveUp(request);
    try {
      owner.hooks.notifyUser?.('Contact picture not saved', refusal);
    } catch {} // the picture is settled all the same
  }

  /** The copy that was sent isn't needed here any more. */
  private giveUp({ file, lid }: PictureRequest): void {
    const entry = this.pictures.index.local.get(lid);
    // An answer settles only the file that was sent. If a.jpg went out and the user then chose
    // b.jpg, the answer for a.jpg leaves b.jpg pending.
    if (!isPicture(entry) || !entry.pending || entry.file !== file) return;
    this.pictures.phonebookHandled(lid, entry);
    this.pictures.setLocal(lid);
  }
}
