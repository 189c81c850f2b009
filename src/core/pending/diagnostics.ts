import type { Message } from '../../nuvrartc/types';
import { answers, standIns } from './standIn';

export const pendingDiagnostics = standIns({
  handleDataExportAnnouncement: answers<(message: Message) => void>(),
});
