import type { ChatMessage } from '../../foundation/chatMessage';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import type { IncomingShare } from '../../platform/pickers';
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
  sendPeaksMessage: resolves<(address: string, id: string, peaks: { l: number[]; r: number[] }) => Promise<void>>(),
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
  getTransferedFiles: resolves<(address: string, filter: Record<string, unknown>) => Promise<void>>(),
  applyFilesPurge: resolves<(body: unknown, origin: string, messageId: string | null) => Promise<void>>(),
});
