import type { Contact } from '../contacts/contact';
import type { ChatMessage } from '../foundation/chatMessage';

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

export interface StorageUse {
  uri: string;
  size: number;
  prettySize: string;
}

export interface TransferState {
  transferProgress: Record<string, TransferProgress>;
  /** Address → message ids. */
  transferedFiles: Record<string, string[]>;
  /** Address → bytes. */
  transferedFilesSizes: Record<string, number>;
  storageUsage: StorageUse[];
  shareToContacts: boolean;
  sharedContent: SharedContent[];
  forwardContent: ChatMessage[];
  /** Whose chat a forwarded message came from. */
  sourceContact: Contact | null;
  resizeContent: boolean;
}

export const firstTransferState = (): TransferState => ({
  transferProgress: {},
  transferedFiles: {},
  transferedFilesSizes: {},
  storageUsage: [],
  shareToContacts: false,
  sharedContent: [],
  forwardContent: [],
  sourceContact: null,
  resizeContent: true,
});
