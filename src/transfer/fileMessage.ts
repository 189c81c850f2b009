import { operations } from '../core/operations';
import type { ChatMessage } from '../foundation/chatMessage';
import { FILE } from '../foundation/contentTypes';
import { beautyFileNameForBubble } from '../foundation/fileCaptions';
import { fileKind, isImage } from '../foundation/fileKinds';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import type { Asset } from '../platform/pickers';
import { sniffFileType } from './fileTypes';
import { transferFolder } from './transferPaths';

/** From the camera, the library, the recorder or another app. */
export type PickedFile = Pick<Asset, 'uri'> &
  Partial<Pick<Asset, 'fileName' | 'fileSize' | 'fileType' | 'width' | 'height' | 'duration'>> & { preview?: boolean };

export const fileMessages = operations({
  /** A message that waits to be sent, to the open chat or to this address. */
  async file2ChatMessage(picked: PickedFile | string, address?: string): Promise<ChatMessage | null> {
    const receiver = address ?? this.state.selectedContact?.uri;
    if (!receiver) return null;
    if (!this.state.accountId) await this.waitForContactsLoaded(); // a notification opens its chat before that
    const { accountId } = this.state;
    const file = typeof picked === 'string' ? { uri: picked } : picked;
    const id = phone.crypto.uuid();
    const transfer: FileTransferMetadata = {
      path: file.uri,
      filename: sentName(file, id),
      sender: { uri: accountId },
      receiver: { uri: receiver },
      transfer_id: id,
      direction: 'outgoing',
    };
    if (file.uri.startsWith('content://')) await keepOwnCopy(accountId, transfer);
    Object.assign(transfer, await measure(transfer.path!, file));
    const { duration, filename, filetype, path } = transfer;
    const kind = duration ? 'video' : fileKind(filename, filetype);
    return {
      _id: id,
      key: id,
      text: beautyFileNameForBubble(transfer),
      metadata: transfer as ChatMessage['metadata'],
      createdAt: new Date(),
      direction: 'outgoing',
      contentType: FILE,
      user: {},
      ...(kind !== 'other' && { [kind]: path }),
    };
  },

  /** Only Android asks. */
  async requestStoragePermission(): Promise<boolean | undefined> {
    if (phone.device.os !== 'android') return undefined;
    const answer = await phone.permissions.request('storage', {
      title: 'Storage permission',
      message: 'App needs access to your storage to share files',
      buttonNeutral: 'Ask Me Later',
      buttonNegative: 'Cancel',
      buttonPositive: 'OK',
    });
    if (answer !== 'granted') timestampedLog('Storage permission denied');
    return answer === 'granted';
  },
});

/** A file that is called ".asc" would pass for a sealed one, here and with the peer. */
function sentName({ fileName, uri }: PickedFile, id: string): string {
  const name = (fileName || uri).split(/[/\\]/).at(-1)!.replace(/[\s:]/g, '_').replace(/^\.+/, '') || `file-${id}`;
  return name.endsWith('.asc') ? `${name}.txt` : name;
}

/** What another app lends may be gone when the file leaves. */
async function keepOwnCopy(account: string, transfer: FileTransferMetadata): Promise<void> {
  const folder = transferFolder(account, transfer);
  if (!folder) throw new Error('There is no folder for this address');
  const copy = `${folder}/${transfer.filename}`;
  await phone.files.makeFolder(folder);
  await phone.files.copy(transfer.path!, copy);
  Object.assign(transfer, { path: copy, local_url: copy });
}

async function measure(path: string, file: PickedFile): Promise<Partial<FileTransferMetadata>> {
  const { duration, fileName = path, fileSize, preview } = file;
  const filetype = file.fileType || (await sniffFileType(path));
  const drawn = isImage(fileName, filetype) ? await phone.images.size(path).catch(() => null) : null;
  const { width, height } = drawn ?? file;
  return {
    filesize: fileSize ?? (await phone.files.stat(path)).size,
    ...(filetype && { filetype }),
    ...(width && height && { width, height }),
    ...(duration !== undefined && { duration }),
    ...(preview !== undefined && { preview }),
  };
}
