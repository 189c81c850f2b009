import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import type { FileEntry } from '../platform/files';
import { phone } from '../platform/phone';

const HOUR_MS = 60 * 60 * 1000;
const RECORDING = /^nuvra-(?:call-recording-|audio-recording)/;

/** What killed apps have left behind. */
export const staleRecordings = operations({
  async _purgeStaleRecordingTempFiles(): Promise<void> {
    const { documents } = phone.files;
    try {
      const stale = (await olderThan(documents, HOUR_MS)).filter(({ name }) => RECORDING.test(name));
      const unused = stale.length > 0 ? await this._withoutRow(stale) : [];
      const count = await removeAll(unused);
      if (count) timestampedLog('[cleanup] purged', count, 'stale recording temp file(s) from DocumentDirectoryPath');
    } catch (error) {
      timestampedLog('[cleanup] recordings are not looked through:', error);
    }
    const reports = await olderThan(`${documents}/qos-client`, 72 * HOUR_MS).catch(() => []);
    const count = await removeAll(reports);
    if (count) timestampedLog('[cleanup] purged', count, 'QoS report(s) older than 3 days from qos-client');
  },

  /** A recording that could not be moved into its chat stays for as long as its message. */
  async _withoutRow(files: FileEntry[]): Promise<FileEntry[]> {
    const paths = JSON.stringify(files.map(({ path }) => path));
    const found = await this.ExecuteQuery(
      'select local_url from messages where local_url in (select value from json_each(?))',
      [paths],
    );
    const used = new Set(rowsOf(found).map(({ local_url }) => local_url));
    return files.filter(({ path }) => !used.has(path));
  },
});

async function olderThan(folder: string, age: number): Promise<FileEntry[]> {
  const latest = Date.now() - age;
  return (await phone.files.list(folder)).filter(({ isFile, modified }) => isFile && !(modified > latest));
}

async function removeAll(files: readonly FileEntry[]): Promise<number> {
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
