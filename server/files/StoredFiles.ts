/*
 * Keeps uploaded files for thirty days: the bytes in a folder under random names, and who may
 * fetch them in the `files` table. An upload is written out first, then the caller's `enter`
 * decides whether it stays, which is the moment to add its row with `keep`. Cleaning up goes by
 * the table: bytes without a row are deleted unless they are still arriving.
 */
import { createHash, randomUUID } from 'node:crypto';
import { createWriteStream, mkdirSync, readdirSync, rmSync } from 'node:fs';
import { type FileHandle, open } from 'node:fs/promises';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { HttpError } from '../http/visit';
import type { Store } from '../store/Store';

export const MAX_FILE_BYTES = 2 * 1024 ** 3;
const KEPT_FOR_MS = 30 * 24 * 60 * 60 * 1000;

export interface Transfer {
  sender: string;
  receiver: string;
  id: string;
  filename: string;
}

/** Bytes that lie on the disk, under a name of the server's own. */
export interface SavedBytes {
  name: string;
  size: number;
  hash: string;
}

interface StoredFile {
  receiver: string;
  filename: string;
  stored_as: string;
  size: number;
  until: number;
}

export class StoredFiles {
  /**
   * Names being written now, which have no row yet. Without this set `tidyUp` would delete them
   * halfway.
   */
  private readonly arriving = new Set<string>();

  constructor(
    private readonly store: Store,
    private readonly folder: string,
  ) {
    // The folder has to exist before `tidyUp` lists it.
    mkdirSync(folder, { recursive: true });
    this.tidyUp();
  }

  async open(transfer: Transfer): Promise<{ size: number; content: FileHandle } | null> {
    const file = this.find(transfer.sender, transfer.id);
    // The time is checked here too, because an expired row stays until the next `tidyUp`. A wrong
    // receiver or filename looks the same as no file.
    if (file?.receiver !== transfer.receiver || file.filename !== transfer.filename || file.until <= Date.now()) {
      return null;
    }
    // This `open` is the one from node:fs/promises, not the method. The caller gets an open handle
    // and has to close it.
    return { size: file.size, content: await open(join(this.folder, file.stored_as)) };
  }

  /** The bytes stay only when `enter` says so. */
  async save(bytes: Readable, enter: (saved: SavedBytes) => boolean): Promise<void> {
    const name = randomUUID();
    const path = join(this.folder, name);
    this.arriving.add(name);
    let stays = false;
    try {
      // `enter` runs only after all bytes are written. It must have added the row when it returns,
      // for the name leaves `arriving` right after.
      stays = enter({ name, ...(await writeBytes(bytes, path)) });
    } finally {
      // Also reached when the upload broke off or `enter` threw; `force` covers a file that was
      // never created.
      if (!stays) rmSync(path, { force: true });
      this.arriving.delete(name);
    }
  }

  has({ sender, id }: Transfer): boolean {
    return this.find(sender, id) !== null;
  }

  /** Answers until when the file stays. */
  keep({ sender, id, receiver, filename }: Transfer, { name, size }: SavedBytes): Date {
    const until = Date.now() + KEPT_FOR_MS;
    this.store.run(
      `insert into files (sender, transfer_id, receiver, filename, stored_as, size, until)
       values (?, ?, ?, ?, ?, ?, ?)`,
      sender,
      id,
      receiver,
      filename,
      name,
      size,
      until,
    );
    return new Date(until);
  }

  /** For a sender who has taken it back. */
  drop(sender: string, id: string): void {
    this.store.run('delete from files where sender = ? and transfer_id = ?', sender, id);
    // So far only the row is gone; this deletes the bytes.
    this.tidyUp();
  }

  /** Deletes what nobody can ask for any more, and what is left of uploads that a crash cut short. */
  tidyUp(): void {
    // Expired rows go first, so that their bytes are no longer in `kept` and disappear in the same
    // run.
    this.store.run('delete from files where until <= ?', Date.now());
    const kept = new Set(this.store.list<StoredFile>('select stored_as from files').map((file) => file.stored_as));
    for (const name of readdirSync(this.folder)) {
      if (!kept.has(name) && !this.arriving.has(name)) rmSync(join(this.folder, name), { force: true });
    }
  }

  private find(sender: string, id: string): StoredFile | null {
    return this.store.find<StoredFile>('select * from files where sender = ? and transfer_id = ?', sender, id);
  }
}

export async function writeBytes(bytes: Readable, path: string): Promise<{ size: number; hash: string }> {
  const hash = createHash('sha256');
  let size = 0;
  // A failure on the way rejects and may leave part of a file, which is the caller's to remove.
  // `wx` refuses a path that already exists, and `flush` brings the data to the disk before the
  // file is closed.
  await pipeline(
    bytes,
    async function* count(chunks: AsyncIterable<Buffer>) {
      for await (const chunk of chunks) {
        size += chunk.length;
        // Checked before the chunk is passed on, so nothing beyond the limit is written: exactly
        // 2,147,483,648 bytes pass, one more ends the upload with 413.
        if (size > MAX_FILE_BYTES) throw new HttpError(413, 'File too large');
        hash.update(chunk);
        yield chunk;
      }
    },
    createWriteStream(path, { flags: 'wx', flush: true }),
  );
  return { size, hash: hash.digest('hex') };
}
