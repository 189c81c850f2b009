import { operations } from '../core/operations';
import { readDeletionAudit } from '../foundation/deletionAudit';
import { timestampedLog } from '../foundation/log';
import { currentLog } from '../foundation/logFiles';
import { phone } from '../platform/phone';
import { withoutSelected } from './logTags';

const SHOWN_LINES = 5000;
/** So that deletions which are still going on are told as one. */
const DELETIONS_REST_MS = 3000;

const AUDIT_START = '===== CONTACT DELETION AUDIT (persistent, never trimmed) =====';
const AUDIT_END = '===== END CONTACT DELETION AUDIT =====';

/** The newest lines, behind the record of deleted contacts. */
export function shownLog(log: string, audit: string): string {
  const lines = log.split('\n').slice(-SHOWN_LINES).join('\n');
  return audit.trim() ? [AUDIT_START, audit.trimEnd(), AUDIT_END, '', lines].join('\n') : lines;
}

export const logFile = operations({
  /** Opens the viewer at once; the newest lines follow. */
  async showLogs(): Promise<void> {
    this.setState({ showLogsModal: true });
    await this.refreshLogs();
  },

  async refreshLogs(): Promise<void> {
    this._flushContactDeleteBurst(DELETIONS_REST_MS);
    const file = currentLog();
    try {
      const [text, audit] = await Promise.all([file.read(), readDeletionAudit()]);
      const logs = shownLog(text, audit);
      if (logs === this.state.logs) return;
      console.log('Read', text.length, 'bytes from', file.path);
      this.setState({ logs });
    } catch (error) {
      console.log((error as Error).message);
    }
  },

  hideLogsModal(): void {
    this.setState({ showLogsModal: false, attachedLogContent: null, attachedLogUri: null });
  },

  /** A log that somebody has sent. */
  async openLogAttachment(path: string, sender: string | null): Promise<void> {
    try {
      const text = await phone.files.readText(path);
      console.log('[support-share] opening log attachment', path, sender, text.length);
      this.setState({ attachedLogContent: text, attachedLogUri: sender || null, showLogsModal: true });
    } catch (error) {
      console.log('[support-share] failed to open log attachment', path, (error as Error).message);
    }
  },

  /** Without tags, the whole log goes. */
  async purgeLogs(tags: readonly string[] = [], subTags: readonly string[] = []): Promise<void> {
    const log = currentLog();
    try {
      if (tags.length) await log.rewrite((text) => withoutSelected(text, new Set(tags), new Set(subTags)));
      else await log.remove();
    } catch (error) {
      console.log((error as Error).message);
      return;
    }
    timestampedLog(tags.length ? '[app] Purged selected log categories' : '[app] Log file initialized');
    await this.refreshLogs();
  },
});
