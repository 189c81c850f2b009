import { AUTO_DOWNLOAD_MAX_FILE_SIZE } from '../foundation/constants';
import { isImage } from '../foundation/fileKinds';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';

const MOBILE_MAX_BYTES = 20_000_000;
const MAX_AGE_DAYS = 10;
const DAY_MS = 24 * 60 * 60 * 1000;
const settings = { wifi: 'autoDownloadOnWifi', mobile: 'autoDownloadOnMobile' } as const;

export interface AutoDownloadOptions {
  /** The user looks at its place in the chat. */
  viewport?: boolean;
  /** Also old files. */
  ignoreAge?: boolean;
}

export interface Circumstances {
  connectivity: 'wifi' | 'mobile' | null;
  deviceSettings: Record<string, unknown> | undefined;
  /** Where the account's own server keeps files. */
  fileTransferUrl: string;
  isSyncing: boolean;
  /** The chat that it belongs to is open. */
  isOpenChat: boolean;
  now: number;
}

/** "expired": the server has it no more. */
export function mayLoadByItself(
  transfer: FileTransferMetadata,
  { connectivity, deviceSettings, fileTransferUrl, isOpenChat, isSyncing, now }: Circumstances,
  { viewport = false, ignoreAge = false }: AutoDownloadOptions = {},
): boolean | 'expired' {
  const { failed, filename, filesize = 0, filetype, paused, purged, timestamp, until, url } = transfer;
  if (purged || paused || failed) return false;
  // Anywhere else, its sender would learn when and from where it was read.
  if (!isAt(fileTransferUrl, url)) return false;
  if (connectivity && deviceSettings?.[settings[connectivity]] === false) return false;
  if (connectivity === 'mobile' && filesize > MOBILE_MAX_BYTES) return false;
  if ((isSyncing && !viewport) || !isOpenChat) return false;
  if (until && Date.parse(until) < now) return 'expired';
  if (!filesize) return false; // it could go on for ever
  if (!isImage(filename, filetype) && filesize >= AUTO_DOWNLOAD_MAX_FILE_SIZE) return false;
  if (viewport || ignoreAge || !timestamp) return true;
  return Math.ceil((now - Date.parse(timestamp)) / DAY_MS) < MAX_AGE_DAYS;
}

const isAt = (server: string, url?: string | null): boolean =>
  server !== '' && asHttp(url ?? '').startsWith(`${asHttp(server)}/`);
const asHttp = (url: string): string => url.replace(/^ws(?=s?:)/i, 'http');
