import { operations } from '../core/operations';
import { LOG_MAX_CHARS } from '../foundation/constants';
import { currentLog } from '../foundation/logFiles';

const KEPT_LINES = 5000;
/** Some more than are kept, so that not every look at the log rewrites it. */
const MOST_LINES = 5050;

/** The newest lines, or null when nothing has to go. */
export function trimmedLog(text: string): string | null {
  const lines = text.trimEnd().split('\n');
  const isLong = lines.length > MOST_LINES || text.length > LOG_MAX_CHARS;
  return isLong && lines.length > KEPT_LINES ? `${lines.slice(-KEPT_LINES).join('\n')}\r\n` : null;
}

export const trimmingLogs = operations({
  async trimLogs(): Promise<void> {
    try {
      await currentLog().rewrite(trimmedLog);
    } catch (error) {
      console.log('[app] the log could not be trimmed:', (error as Error).message);
    }
  },
});
