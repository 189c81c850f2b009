import type { Message } from '../../nuvrartc/types';
import { answers, resolves, standIns } from './standIn';

export const pendingDiagnostics = standIns({
  replayPersistedNativeLogs: resolves<() => Promise<void>>(),
  hideLogsModal: answers<() => void>(),
  showLogs: resolves<() => Promise<void>>(),
  purgeLogs: resolves<(tags: Set<string>, subTags: Set<string>) => Promise<void>>(),
  requestSupportFromLogs:
    resolves<(body: string, account: string, text: string, options?: { silent?: boolean }) => Promise<void>>(),
  handleDataExportAnnouncement: answers<(message: Message) => void>(),
});
