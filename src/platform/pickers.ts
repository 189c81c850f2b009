import type { ImageSize } from './images';

export interface Asset {
  uri: string;
  fileName: string;
  fileSize: number;
  type: string;
  fileType: string;
  width?: number;
  height?: number;
  /** Seconds. */
  duration?: number;
  base64?: string;
}

export interface MediaAnswer {
  didCancel?: boolean;
  errorCode?: string;
  errorMessage?: string;
  assets?: Asset[];
}

export interface MediaOptions {
  mediaType: 'photo' | 'video' | 'mixed';
  maxWidth?: number;
  maxHeight?: number;
  quality?: number;
  selectionLimit?: number;
  includeBase64?: boolean;
  cameraType?: 'front' | 'back';
  saveToPhotos?: boolean;
}

export interface PickedDocument {
  uri: string;
  name: string;
}

export interface SharedItem {
  uri?: string;
  type?: string;
  fileName?: string;
  text?: string;
}

/** What arrives when another app shares something into this one. */
export interface IncomingShare {
  items: SharedItem[];
  type: string | null;
  text: string | null;
  subject: string | null;
  uri: string | null;
}

export interface Pickers {
  camera(options: MediaOptions): Promise<MediaAnswer>;
  library(options: MediaOptions): Promise<MediaAnswer>;
  /** Cancelling rejects with `code` "DOCUMENT_PICKER_CANCELED". */
  documents(options: { type?: string[]; mode?: 'import'; allowMultiSelection?: boolean }): Promise<PickedDocument[]>;
  keepLocalCopy(
    files: { uri: string; fileName: string }[],
  ): Promise<{ status: 'success' | 'error'; localUri?: string; copyError?: string }[]>;
}

export interface ShareOptions {
  title?: string;
  subject?: string;
  message?: string;
  url?: string;
  urls?: string[];
  type?: string;
  filename?: string;
}

export interface Sharing {
  /** Closing the sheet rejects with exactly "User did not share". */
  share(options: ShareOptions): Promise<void>;
  /** Rejects with "No app associated with this file type" when nothing opens it. */
  view(path: string, options?: { showOpenWithDialog?: boolean }): Promise<void>;
  /** The share that opened the app, until it is forgotten. */
  launchShare(): Promise<IncomingShare | null>;
  forgetShare(): void;
  copyText(text: string): void;
}

export interface QrReader {
  /** Shows the camera until a code is read; null when it was closed. It goes, without an answer, when `over` aborts. */
  scan(over: AbortSignal): Promise<{ data: string } | null>;
}

export type { ImageSize };
