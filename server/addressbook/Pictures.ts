import { randomUUID } from 'node:crypto';
import type { BookAvatar, PictureOfContact, PictureOutcome, WrittenPicture } from '../../src/nuvrartc/wire';
import type { Post } from '../messages/Post';
import type { Stamps } from '../store/Stamps';
import type { Store } from '../store/Store';

const LARGEST = 64 * 1024;
const MOST_OF_ACCOUNT = 50 * 1024 * 1024;

interface Row {
  contact: string;
  /** Null once the picture is removed. */
  data: string | null;
  etag: string;
  size: number;
  content_type: string;
  device_id: string;
  modified: number;
}

/** One picture for each contact. A change of it is a change of the contact for whoever fetches, and overwrites nothing else. */
export class Pictures {
  constructor(
    private readonly store: Store,
    private readonly stamps: Stamps,
    private readonly post: Post,
  ) {}

  describe(account: string, contact: string): BookAvatar | null {
    return this.store.find<BookAvatar>(
      `select etag, size, modified, device_id, content_type from pictures
        where account = ? and contact = ? and data is not null`,
      account,
      contact,
    );
  }

  fetch(account: string, contacts: readonly string[]): PictureOfContact[] {
    return contacts.flatMap((id) => {
      const avatar = this.describe(account, id);
      return avatar ? [{ id, avatar, data: this.find(account, id)!.data! }] : [];
    });
  }

  /** `announce` gets the news for the account's devices, once the writer has its answer. */
  write(
    account: string,
    contact: string,
    picture: WrittenPicture,
    announce: (tell: () => void) => void,
  ): PictureOutcome {
    const { content_type = 'image/jpeg', data, device_id = '', remove } = picture;
    const modified = Date.now();
    if (remove) {
      const known = this.find(account, contact);
      if (!known) return { code: 404 };
      const version = this.put(account, { ...known, data: null, size: 0, device_id, modified });
      announce(() => this.tell(account, { id: contact, op: 'delete', device_id }));
      return { code: 204, version };
    }
    if (!data) return { code: 400, error: 'There is no picture' };
    const size = Buffer.from(data, 'base64').length;
    if (size === 0 || size > LARGEST) return { code: 413, error: 'The picture is too large' };
    if (this.sizeOfOthers(account, contact) + size > MOST_OF_ACCOUNT) return { code: 507, error: 'No room is left' };
    const etag = randomUUID();
    const version = this.put(account, { contact, data, etag, size, content_type, device_id, modified });
    announce(() => this.tell(account, { id: contact, op: 'put', device_id, etag }));
    return { etag, size, modified, version };
  }

  /** With its contact. */
  forget(account: string, contact: string): void {
    this.store.run('delete from pictures where account = ? and contact = ?', account, contact);
  }

  private find(account: string, contact: string): Row | null {
    return this.store.find<Row>(
      'select * from pictures where account = ? and contact = ? and data is not null',
      account,
      contact,
    );
  }

  private put(account: string, { contact, content_type, data, device_id, etag, modified, size }: Row): number {
    const version = this.stamps.next();
    this.store.run(
      `insert or replace into pictures (account, contact, version, data, etag, size, content_type, device_id, modified)
        values (?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      account,
      contact,
      version,
      data,
      etag,
      size,
      content_type,
      device_id,
      modified,
    );
    return version;
  }

  private sizeOfOthers(account: string, contact: string): number {
    const { total } = this.store.find<{ total: number }>(
      'select coalesce(sum(size), 0) as total from pictures where account = ? and contact <> ?',
      account,
      contact,
    )!;
    return total;
  }

  private tell(account: string, change: { id: string; op: 'put' | 'delete'; device_id: string; etag?: string }): void {
    this.post.bring({
      message_id: randomUUID(),
      content_type: 'application/nuvra-storage-changed',
      content: JSON.stringify({ namespace: 'avatars', ...change }),
      sender: { uri: account, display_name: '' },
      receiver: account,
      timestamp: new Date().toISOString(),
      type: 'normal',
      disposition_notification: [],
    });
  }
}
