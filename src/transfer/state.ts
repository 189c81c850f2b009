import type { Contact } from '../contacts/contact';
import type { ChatMessage } from '../foundation/chatMessage';
import type { RemotePartySize } from './folderSizes';

export interface TransferProgress {
  stage: 'compress' | 'encrypt' | 'upload' | 'download' | 'decrypt';
  /** Whole percent. */
  progress: number;
}

export interface SharedContent {
  mimeType?: string;
  path?: string;
  fileName?: string;
  text?: string;
}

interface TransferStateOfAccount {
  transferProgress: Record<string, TransferProgress>;
  /** Address → message ids. */
  transferedFiles: Record<string, string[]>;
  /** Address → bytes. */
  transferedFilesSizes: Record<string, number>;
  /** The total first, then the peers, largest first. */
  storageUsage: RemotePartySize[];
  forwardContent: ChatMessage[];
  /** Whose chat a forwarded message came from. */
  sourceContact: Contact | null;
}

export interface TransferState extends TransferStateOfAccount {
  shareToContacts: boolean;
  /** From another app: it may well wait for a sign-in. */
  sharedContent: SharedContent[];
  resizeContent: boolean;
}

/** Senders choose the ids: none of them may be there before its transfer is. */
export const progressRecord = (entries: Record<string, TransferProgress> = {}): Record<string, TransferProgress> =>
  Object.assign(Object.create(null), entries);

export const transferStateOfAccount = (): TransferStateOfAccount => ({
  transferProgress: progressRecord(),
  transferedFiles: {},
  transferedFilesSizes: {},
  storageUsage: [],
  forwardContent: [],
  sourceContact: null,
});

export const firstTransferState = (): Omit<TransferState, keyof TransferStateOfAccount> => ({
  shareToContacts: false,
  sharedContent: [],
  resizeContent: true,
});
