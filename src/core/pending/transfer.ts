import type { ChatMessage } from '../../foundation/chatMessage';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import type { IncomingShare } from '../../platform/pickers';
import type { FreedSpace, FreeSpaceFilter, FreeSpaceInventory, StoredTransfer } from '../../transfer/freeSpaceRules';
import type { TransferFilter } from '../../transfer/transferFilter';
import type { AudioPeaks } from '../../transfer/audioPeaks';
import { answers, resolves, standIns } from './standIn';

export const pendingTransfer = standIns({
  uploadFile: resolves<(metadata: FileTransferMetadata, cancel?: boolean) => Promise<void>>(),
  downloadFile: resolves<(metadata: FileTransferMetadata, byUser?: boolean, cancel?: boolean) => Promise<void>>(),
  autoDownloadFile:
    answers<(metadata: FileTransferMetadata, options?: { viewport?: boolean; ignoreAge?: boolean }) => void>(),
  decryptFile: resolves<(metadata: FileTransferMetadata, force?: boolean) => Promise<void>>(),
  resumeTransfers: answers<() => void>(),
  getDownloadTasks: resolves<() => Promise<void>>(),
  updateFileTransferMetadata:
    resolves<(metadata: FileTransferMetadata, key: string, value: unknown) => Promise<void>>(),
  updateFileTransferBubble: answers<(metadata: FileTransferMetadata) => void>(),
  updateFileTransferMessageSql:
    resolves<
      (
        id: string,
        metadata: string,
        pending: number | null,
        sent: number | null,
        received: number | null,
        state: string | null,
      ) => Promise<void>
    >(),
  fileTransferStateChanged: resolves<(metadata: FileTransferMetadata, state: string) => Promise<void>>(),
  file2ChatMessage: resolves<(item: unknown, address?: string) => Promise<ChatMessage | null>>(null),
  requestStoragePermission: resolves<() => Promise<boolean | undefined>>(),
  sendPeaksMessage: resolves<(address: string, id: string, peaks: AudioPeaks) => Promise<void>>(),
  /** Another quarter of a voice message was heard. */
  sendConsumedMessage: resolves<(metadata: FileTransferMetadata, percent: number) => Promise<void>>(),
  updateMetadataFromRemote:
    resolves<(id: string, action: string, value: unknown, sender?: string | null) => Promise<void>>(),
  _applyPendingPeaks: resolves<(id: string) => Promise<void>>(),
  handleAndroidShare: resolves<(share: IncomingShare) => Promise<void>>(),
  fetchSharedItemsAndroidAtStart: resolves<() => Promise<void>>(),
  fetchSharedItemsiOS: resolves<() => Promise<void>>(),
  forwardMessages: answers<(messages: ChatMessage[], source: string) => void>(),
  shareContent: resolves<() => Promise<void>>(),
  endShareContent: answers<() => void>(),
  purgeSharedFiles: resolves<() => Promise<void>>(),
  getStorageUsage: resolves<(address?: string) => Promise<void>>(),
  _scheduleStorageRecompute: answers<(delayMs?: number) => void>(),
  updateStorageForContact: answers<(address: string, removedBytes?: number, addedBytes?: number) => void>(),
  deleteFilesForMessage: answers<(id: string, address: string) => void>(),
  getTransferedFiles: resolves<(address: string, filter: TransferFilter) => Promise<void>>(),
  loadFreeSpaceInventory: resolves<() => Promise<FreeSpaceInventory>>({ rows: [], names: {} }),
  /** Null when the filter leaves nothing. */
  freeUpSpace:
    resolves<(rows: StoredTransfer[], filter: FreeSpaceFilter, announce?: boolean) => Promise<FreedSpace | null>>(null),
  applyFilesPurge: resolves<(body: unknown, origin: string, messageId: string | null) => Promise<void>>(),
});
