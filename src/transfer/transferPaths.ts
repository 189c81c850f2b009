import { isSameAddress } from '../contacts/conversationRows';
import { isWholeCopy, withoutAsc } from '../foundation/fileKinds';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { isPeersFolder, ownFile } from '../foundation/ownFiles';
import { isPathSegment, pathSegment } from '../foundation/pathSegment';
import { phone } from '../platform/phone';

type Parties = Pick<FileTransferMetadata, 'sender' | 'receiver'>;

/** The other side's address; the own one for what the user sends to themselves. */
export const peerOf = (account: string, { receiver, sender }: Parties): string =>
  isSameAddress(sender.uri, account) ? receiver.uri : sender.uri;

export const accountFolder = (account: string): string => `${phone.files.documents}/${pathSegment(account)}`;

/** Where a transfer's files lie, and nothing else. Null when its names can't be folders: peers choose them. */
export function transferFolder(account: string, transfer: Parties & { transfer_id: string }): string | null {
  const way = [peerOf(account, transfer), transfer.transfer_id];
  return way.every(isPathSegment) && isPeersFolder(way[0]!) ? [accountFolder(account), ...way].join('/') : null;
}

/** Its file is sealed: on its way, on the server, or here. */
export const isEncryptedTransfer = ({ encrypted, filename, local_url, url }: Partial<FileTransferMetadata>): boolean =>
  encrypted === true || [url, local_url, filename].some((name) => name?.endsWith('.asc'));

/** The name that the server's copy gets here. */
export function receivedName(transfer: FileTransferMetadata): string {
  const name = withoutAsc(transfer.filename);
  const isSealed = transfer.encrypted === true || transfer.url?.endsWith('.asc');
  return pathSegment(isSealed ? `${name}.asc` : name);
}

export interface LocalCopy {
  path: string;
  size: number;
}

/** The file on this phone, opened or still sealed; null when there is none, or not all of it. */
export async function loadLocalCopy(account: string, transfer: FileTransferMetadata): Promise<LocalCopy | null> {
  const folder = transferFolder(account, transfer);
  const name = withoutAsc(transfer.filename);
  const places = folder && isPathSegment(name) ? [`${folder}/${name}`, `${folder}/${name}.asc`] : [];
  for (const path of [ownFile(transfer.local_url), ...places]) {
    const size = path ? await sizeOf(path) : null;
    if (path && size !== null && isWholeCopy(size, path, name, transfer.filetype)) return { path, size };
  }
  return null;
}

const sizeOf = (path: string): Promise<number | null> =>
  phone.files.stat(path).then(
    ({ size }) => size,
    () => null,
  );
