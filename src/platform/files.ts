export interface FileStat {
  size: number;
  /** Milliseconds since 1970. */
  modified: number;
}

export interface FileEntry extends FileStat {
  name: string;
  path: string;
  isFile: boolean;
}

/**
 * The app's own folders. Every path may begin with "file://". A missing file or folder rejects with an error whose
 * message contains "No such file"; what the phone has no room for, with one that contains "No space left".
 */
export interface Files {
  readonly documents: string;
  readonly caches: string;
  exists(path: string): Promise<boolean>;
  stat(path: string): Promise<FileStat>;
  list(path: string): Promise<FileEntry[]>;
  /** Of all that is in a folder, much sooner than `list` where there is a lot. */
  names(path: string): Promise<string[]>;
  /** With its parents; a folder that exists is fine. */
  makeFolder(path: string): Promise<void>;
  copy(from: string, to: string): Promise<void>;
  /** Replaces the target in one step. */
  move(from: string, to: string): Promise<void>;
  /** Folders with all that is in them. */
  remove(path: string): Promise<void>;
  freeSpace(): Promise<number>;
  readText(path: string): Promise<string>;
  writeText(path: string, text: string): Promise<void>;
  /** Appends land in the order in which they were asked for. */
  appendText(path: string, text: string): Promise<void>;
  readBase64(path: string, length?: number, offset?: number): Promise<string>;
  writeBase64(path: string, base64: string): Promise<void>;
  readBytes(path: string, length?: number, offset?: number): Promise<Uint8Array>;
  /** With an offset, all else in the file stays. */
  writeBytes(path: string, bytes: Uint8Array, offset?: number): Promise<void>;
  /** An address that an image, a video or an audio view can load for as long as the app runs. */
  viewUrl(path: string): Promise<string>;
}
