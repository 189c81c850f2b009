import type { Condition } from '../../contacts/conversationRows';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { parseChatMetadata } from '../../foundation/chatMetadata';
import { FILE } from '../../foundation/contentTypes';
import { rowsOf } from '../../foundation/database';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import { timestampedLog } from '../../foundation/log';
import { ownFile } from '../../foundation/ownFiles';
import type { FileEntry } from '../../platform/files';
import { phone } from '../../platform/phone';

const HOUR_MS = 60 * 60 * 1000;
/** Nobody comes back to them after so long. */
const FORGOTTEN_MS = 72 * HOUR_MS;
const RECORDING = /^nuvra-(?:call-recording-|audio-recording)/;
/** Logs that went to support, ways that a map app was to show, and pictures on their way to another chat. */
const HANDED_OUT = /-nuvra-logs.*\.txt$|^nuvra-track-.*\.kml$|^forwarded-/;

/** What killed apps have left behind. */
export const staleRecordings = operations({
  async _purgeStaleRecordingTempFiles(): Promise<void> {
    const { documents } = phone.files;
    try {
      const stale = (await olderThan(documents, HOUR_MS)).filter(({ name }) => RECORDING.test(name));
      const unused = stale.length > 0 ? await withoutRow(this, stale) : [];
      const count = await removeAll(unused);
      if (count) timestampedLog('[cleanup] purged', count, 'stale recording temp file(s) from DocumentDirectoryPath');
    } catch (error) {
      timestampedLog('[cleanup] recordings are not looked through:', error);
    }
    const reports = await olderThan(`${documents}/qos-client`, FORGOTTEN_MS).catch(() => []);
    const count = await removeAll(reports);
    if (count) timestampedLog('[cleanup] purged', count, 'QoS report(s) older than 3 days from qos-client');
    await removeForgottenCopies();
  },

  /** Recordings don't lie in the folder of whom they were made with: their rows name them, before those go. */
  async _removeRecordingsOf(exchanged: Condition): Promise<void> {
    const { accountId } = this.state;
    const found = await this.ExecuteQuery(
      `select metadata from messages where ${exchanged.text} and content_type = '${FILE}'
         and json_valid(metadata) and metadata ->> 'call_recording'`,
      exchanged.values,
    );
    for (const { metadata } of rowsOf(found)) {
      const transfer = parseChatMetadata(String(metadata)) as FileTransferMetadata | null;
      if (!transfer) continue;
      await this._removeTransferFiles(accountId, transfer).catch(() => undefined);
      const folder = ownFile(transfer.local_url)?.replace(/\/[^/]+$/, '');
      if (folder?.endsWith(`/${transfer.transfer_id}`)) await phone.files.remove(folder).catch(() => undefined);
    }
  },
});

/** What others got, and memos and photos that waited when the app was killed. Of an account that leaves, nothing stays for later. */
export async function removeForgottenCopies(age = FORGOTTEN_MS): Promise<void> {
  const { caches } = phone.files;
  const files = await olderThan(caches, age).catch(() => []);
  await removeAll(files.filter(({ name }) => HANDED_OUT.test(name)));
  // Of these, each is alone in its folder.
  for (const kind of ['shared', 'voice-memos', 'picked']) {
    for (const { path } of await phone.files.list(`${caches}/${kind}`).catch(() => [])) {
      const forgotten = await olderThan(path, age).catch(() => []);
      if (forgotten.length > 0) await removeAll([{ path }]); // an empty one waits for its recording
    }
  }
}

async function olderThan(folder: string, age: number): Promise<FileEntry[]> {
  const latest = Date.now() - age;
  return (await phone.files.list(folder)).filter(({ isFile, modified }) => isFile && !(modified > latest));
}

async function removeAll(files: readonly Pick<FileEntry, 'path'>[]): Promise<number> {
  const removed = await Promise.all(
    files.map(({ path }) =>
      phone.files.remove(path).then(
        () => true,
        () => false,
      ),
    ),
  );
  return removed.filter(Boolean).length;
}

/** A recording that could not be moved into its chat stays for as long as its message. */
async function withoutRow(root: Nuvra, files: FileEntry[]): Promise<FileEntry[]> {
  const paths = JSON.stringify(files.map(({ path }) => path));
  const found = await root.ExecuteQuery(
    'select local_url from messages where local_url in (select value from json_each(?))',
    [paths],
  );
  const used = new Set(rowsOf(found).map(({ local_url }) => local_url));
  return files.filter(({ path }) => !used.has(path));
}
