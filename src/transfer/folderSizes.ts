import { formatBytes } from '../foundation/fileSizes';
import { pathSegment } from '../foundation/pathSegment';
import { phone } from '../platform/phone';

/** The storage of one peer; the first row of a list is the total, under "all". */
export interface RemotePartySize {
  remote_party: string;
  /** Bytes. */
  size: number;
  prettySize: string;
  /** The names of the peer's subfolders. */
  dirs?: string[];
}

/** Bytes of all files below a folder, as far as they could be counted. */
export async function getFolderSize(path: string): Promise<number> {
  let size = 0;
  try {
    for (const entry of await phone.files.list(path)) {
      size += entry.isFile ? entry.size : await getFolderSize(entry.path);
    }
  } catch (error) {
    if (!isMissing(error)) console.log(`Error calculating size for ${path}:`, error);
  }
  return size;
}

export async function getDirs(path: string): Promise<string[]> {
  try {
    return (await phone.files.list(path)).filter((entry) => !entry.isFile).map((entry) => entry.name);
  } catch (error) {
    console.log(`Error getting dirs for ${path}:`, error);
    return [];
  }
}

/** What the files exchanged with each peer take, largest first. */
export async function getRemotePartySizes(account: string, peer?: string | null): Promise<RemotePartySize[]> {
  try {
    const folders = await phone.files.list(`${phone.files.documents}/${pathSegment(account)}`);
    const peers = folders.filter((entry) => !entry.isFile && (!peer || entry.name === peer));
    const rows = await Promise.all(
      peers.map(async ({ name, path }) => ({
        ...sizeRow(name, await getFolderSize(path)),
        dirs: await getDirs(path),
      })),
    );
    rows.sort((a, b) => b.size - a.size);
    const total = rows.reduce((sum, row) => sum + row.size, 0);
    return [sizeRow('all', total), ...rows];
  } catch {
    return []; // nothing was exchanged yet
  }
}

function sizeRow(party: string, size: number): RemotePartySize {
  return { remote_party: party, size, prettySize: formatBytes(size) };
}

function isMissing(error: unknown): boolean {
  return /doesn't exist|ENOENT|No such file/i.test(String(error));
}
