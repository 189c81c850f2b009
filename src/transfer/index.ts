import { audioMetadata } from './audioMetadata';
import { autoDownloading } from './autoDownload';
import { decrypting } from './decryptFile';
import { downloading } from './downloadFile';
import { fileMessages } from './fileMessage';
import { freeingSpace } from './freeSpace';
import { incomingShares } from './incomingShares';
import { sharingContent } from './shareContent';
import { storageUsage } from './storageUsage';
import { storedTransfers } from './storedTransfers';
import { transferRecords } from './transferRecord';
import { uploading } from './uploadFile';

export const transferOperations = [
  audioMetadata,
  autoDownloading,
  decrypting,
  downloading,
  fileMessages,
  freeingSpace,
  incomingShares,
  sharingContent,
  storageUsage,
  storedTransfers,
  transferRecords,
  uploading,
] as const;
