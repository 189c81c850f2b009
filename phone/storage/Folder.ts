/** A browser keeps large content on disk as a blob; what is small enough to hold, or a test, uses plain bytes. */
export type Content = Uint8Array | Blob;

export interface StoredFile {
  content: Content;
  size: number;
  /** Milliseconds since 1970. */
  modified: number;
}

export interface FolderEntry {
  name: string;
  isFile: boolean;
}

/**
 * Files and folders under one root, by clean absolute paths ("/documents/a.txt", the root is "/"). Only the mechanics:
 * the rules about paths, order and errors stand in `files.ts`.
 */
export interface Folder {
  /** Null when no file is there. */
  read(path: string): Promise<StoredFile | null>;
  /** Null when no folder is there. */
  list(path: string): Promise<FolderEntry[] | null>;
  makeFolder(path: string): Promise<void>;
  /** In one step: a reader finds the old content or the new, also after a crash. The parent exists. */
  write(path: string, content: Content): Promise<void>;
  /** Makes the file when there is none. */
  append(path: string, bytes: Uint8Array): Promise<void>;
  /** A file replaces the target in one step. */
  move(from: string, to: string): Promise<void>;
  /** Folders with all that is in them; what isn't there is fine. */
  remove(path: string): Promise<void>;
  freeSpace(): Promise<number>;
}

export async function readBytes(content: Content, from = 0, to?: number): Promise<Uint8Array> {
  if (content instanceof Uint8Array) return content.slice(from, to);
  return new Uint8Array(await content.slice(from, to).arrayBuffer());
}
