import type { Identity } from './Identity';

/** A file that somebody put into a conference room. */
export class SharedFile {
  readonly filename: string;
  readonly filesize: number;
  readonly uploader: Identity;
  /** The conference id of who shared it. */
  readonly session: string;

  constructor(filename: string, filesize: number, uploader: Identity, session: string) {
    this.filename = filename;
    this.filesize = filesize;
    this.uploader = uploader;
    this.session = session;
  }
}
