import type { ContactBackup, MessageBackup } from './backupFiles';

/** Another device of the user that offers what it has. */
export interface OfferedExport {
  server: string;
  key: string;
  /** What its answers are sealed with; empty when they come in the clear. */
  enc: string;
}

export interface ExportState {
  importDataExport: OfferedExport | null;
  showImportContactsModal: boolean;
  showRestoreMessagesModal: boolean;
  /** Newest first. */
  importContactsBackups: ContactBackup[];
  restoreMessagesBackups: MessageBackup[];
}

export const exportStateOfAccount = (): ExportState => ({
  importDataExport: null,
  showImportContactsModal: false,
  showRestoreMessagesModal: false,
  importContactsBackups: [],
  restoreMessagesBackups: [],
});
