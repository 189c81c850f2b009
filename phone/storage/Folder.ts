/** A browser keeps large content on disk as a blob; what is small, or in a test, is plain bytes. */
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
 * Files and folders under one root, by clean absolute paths: "/documents/a.txt", the root is "/". Only the mechanics, for
 * callers who know what is there; the rules about paths, order and errors stand in `PhoneFiles`.
 */
export interface Folder {
  kindOf(path: string): Promise<'file' | 'folder' | null>;
  /** Null when no file is there. */
  read(path: string): Promise<StoredFile | null>;
  /** Null when no folder is there. */
  list(path: string): Promise<FolderEntry[] | null>;
  /** With its parents. */
  makeFolder(path: string): Promise<void>;
  /** Makes the file when there is none. */
  append(path: string, content: Content): Promise<void>;
  /** A file takes the target's place in one step: a reader finds the old one or the new one, also after a crash. */
  move(from: string, to: string): Promise<void>;
  /** Folders with all that is in them. */
  remove(path: string): Promise<void>;
  freeSpace(): Promise<number>;
}

export async function readBytes(content: Content, from = 0, to?: number): Promise<Uint8Array> {
  if (content instanceof Uint8Array) return content.slice(from, to);
  return new Uint8Array(await content.slice(from, to).arrayBuffer());
}
