import { phone } from '../platform/phone';
import { SharedTextFile } from './sharedTextFile';

let selected: string | null = null;
const files = new Map<string, SharedTextFile>();

function fileAt(path: string): SharedTextFile {
  const file = files.get(path) ?? new SharedTextFile(path);
  files.set(path, file);
  return file;
}

/** An account's own two files, or without an account the two that belong to nobody. */
function filesOf(account: string | null): { log: SharedTextFile; audit: SharedTextFile } {
  const start = `${phone.files.documents}/logs`;
  const own = account ? `${start}.${account.replace(/[^A-Za-z0-9._@+-]/g, '_')}` : start;
  return { log: fileAt(`${own}.txt`), audit: fileAt(`${own}.deletions.txt`) };
}

/** Chooses the account whose log and deletion audit are written from now on. */
export function setLogAccount(account?: string | null): void {
  selected = typeof account === 'string' && account !== '' ? account : null;
}

export const currentLog = (): SharedTextFile => filesOf(selected).log;
export const currentAudit = (): SharedTextFile => filesOf(selected).audit;

/** For an account that leaves this phone. Answers the failures: a file that was never written is one. */
export async function removeLogFiles(account: string): Promise<Error[]> {
  const { log, audit } = filesOf(account);
  const results = await Promise.allSettled([log.remove(), audit.remove()]);
  return results.flatMap((result) => (result.status === 'rejected' ? [result.reason as Error] : []));
}
