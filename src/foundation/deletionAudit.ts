import { foldLines, timestampedLog } from './log';
import { currentAudit } from './logFiles';
import type { SharedTextFile } from './sharedTextFile';

const KEPT_LINES = 4000;
/** Some more than are kept, so that not every new entry rewrites the file. */
const MOST_LINES = 4050;

let trimming = false;

export const getDeletionAuditPath = (): string => currentAudit().path;

/** The first deletions explain a loss, not the flood that followed: the newest entries go. */
export function trimmedAudit(text: string, now: Date): string | null {
  const lines = text.split('\n');
  if (lines.length <= MOST_LINES) return null;
  const note = `${now.toISOString()} AUDIT TRUNCATED — file reached ${lines.length} lines; newest entries beyond ${KEPT_LINES} dropped`;
  return `${lines.slice(0, KEPT_LINES).join('\n')}\r\n${note}\r\n`;
}

async function trimAudit(audit: SharedTextFile): Promise<void> {
  if (trimming) return;
  trimming = true;
  try {
    await audit.rewrite((text) => trimmedAudit(text, new Date()));
  } catch (error) {
    console.log('[trash] [audit] trim skipped:', (error as Error).message);
  } finally {
    trimming = false;
  }
}

/** Records the deletion of a contact where purging the log does not reach. */
export function auditContactDeletion(text: string, alsoLog = true): void {
  const entry = foldLines(text);
  if (alsoLog) timestampedLog(`[trash] [audit] ${entry}`);
  else console.log(`[APPLOG] [trash] [audit] ${entry}`);
  const audit = currentAudit();
  audit.append(`${new Date().toISOString()} ${entry}\r\n`).then(
    () => trimAudit(audit),
    (error: Error) => console.log('[trash] [audit] append failed:', error.message),
  );
}

/** Empty when nothing was ever deleted, or the file can't be read. */
export const readDeletionAudit = (): Promise<string> =>
  currentAudit()
    .read()
    .catch(() => '');
