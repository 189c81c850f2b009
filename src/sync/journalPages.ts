import { timestampedLog } from '../foundation/log';
import { pathSegment } from '../foundation/pathSegment';
import { writeWhole } from '../foundation/writeWhole';
import { writtenAt } from '../messaging/incomingMessages';
import { Identity, parsedOrText } from '../nuvrartc';
import type { JournalEntry } from '../nuvrartc/types';
import { phone } from '../platform/phone';

/**
 * Pages of the server's journal that were fetched and not yet applied. They outlive the app: the server is not asked for
 * them again.
 */
export const journalPages = {
  async store(account: string, entries: JournalEntry[]): Promise<void> {
    const folder = folderOf(account);
    await phone.files.makeFolder(folder);
    const last = (await journalPages.list(account)).at(-1);
    const number = last ? Number.parseInt(last.slice(folder.length + 1), 10) + 1 : 1;
    const path = `${folder}/${String(number).padStart(6, '0')}.json`;
    // Metadata is kept as its text: what peers put into it could be more than a page can be written with.
    const kept = entries.map((entry) => ({ ...entry, metadata: undefined }));
    await writeWhole(path, JSON.stringify({ entries: kept }));
  },

  /** Their paths, oldest first. */
  async list(account: string): Promise<string[]> {
    const folder = folderOf(account);
    if (!(await phone.files.exists(folder))) return [];
    const files = await phone.files.list(folder);
    return files
      .filter(({ name }) => name.endsWith('.json'))
      .map(({ name }) => `${folder}/${name}`)
      .sort();
  },

  /** A damaged page is empty: it must not stop the ones after it. */
  async read(path: string): Promise<JournalEntry[]> {
    const text = await phone.files.readText(path);
    try {
      const { entries } = JSON.parse(text) as { entries: JournalEntry[] };
      return entries.map((entry) => ({
        ...entry,
        metadata: parsedOrText(entry.metadataString),
        sender: new Identity(entry.sender.uri, entry.sender.displayName),
        timestamp: writtenAt({ ...entry, timestamp: new Date(entry.timestamp ?? Number.NaN) }),
      }));
    } catch (error) {
      timestampedLog('[journal] a stored page is damaged:', path, (error as Error).message);
      return [];
    }
  },

  remove(path: string): Promise<void> {
    return phone.files.remove(path);
  },
};

const folderOf = (account: string): string => `${phone.files.documents}/${pathSegment(account)}/journal`;
