import type { Message } from '../../nuvrartc/types';
import { answers, resolves, standIns } from './standIn';

export const pendingDiagnostics = standIns({
  replayPersistedNativeLogs: resolves<() => Promise<void>>(),
  flushExitReports:
    resolves<
      (reports: {
        accountId: string;
        dispatch: (report: string, subject: string) => Promise<unknown>;
        log: (...values: unknown[]) => void;
      }) => Promise<void>
    >(),
  hideLogsModal: answers<() => void>(),
  showLogs: resolves<() => Promise<void>>(),
  purgeLogs: resolves<(tags: Set<string>, subTags: Set<string>) => Promise<void>>(),
  requestSupportFromLogs:
    resolves<(body: string, account: string, text: string, options?: { silent?: boolean }) => Promise<void>>(),
  handleDataExportAnnouncement: answers<(message: Message) => void>(),
});
