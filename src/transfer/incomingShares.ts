import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { jsonStore } from '../foundation/jsonStore';
import { timestampedLog } from '../foundation/log';
import type { FileEntry } from '../platform/files';
import { phone } from '../platform/phone';
import type { IncomingShare, SharedItem } from '../platform/pickers';
import { sniffFileType } from './fileTypes';
import type { SharedContent } from './state';

const CONSUMED = 'consumedSharedFiles';
const CONSUMED_REMEMBERED = 200;
const SHARED = /^share-(?:[\da-f-]{36}-)?/i;
const isLink = (text = ''): boolean => /^https?:\/\/\S+$/i.test(text.trim());

/** What other apps on the phone share with this one. */
export const incomingShares = operations({
  async handleAndroidShare(share: IncomingShare): Promise<void> {
    if (!this.state.contactsLoaded) {
      this._shareToOpen = share; // there is nobody to pick yet
      return;
    }
    const items = share.items.length > 0 ? share.items : [{ text: share.text ?? share.uri ?? '' }];
    const taken = await Promise.all(items.map((item) => takeSharedItem(this, item)));
    this._enterShareMode(taken.filter((item) => item !== null));
  },

  /** Every load of the contacts asks: a share that opened the app is taken once. */
  async fetchSharedItemsAndroidAtStart(): Promise<void> {
    const share = this._shareToOpen ?? (await phone.sharing.launchShare());
    this._shareToOpen = null;
    phone.sharing.forgetShare();
    if (share) await this.handleAndroidShare(share);
  },

  /** The share extension leaves them in a folder, and nobody tells. */
  async fetchSharedItemsiOS(): Promise<void> {
    const { SharedDataModule } = phone.modules;
    if (!SharedDataModule || this._isSharing || !this.state.contactsLoaded) return;
    try {
      const folder = await SharedDataModule.appGroupContainerPath();
      const consumed = (await jsonStore.get<string[]>(CONSUMED).catch(() => null)) ?? [];
      for (const name of consumed) this._consumedSharedFileNames.add(name);
      const isNew = ({ name }: FileEntry): boolean => SHARED.test(name) && !this._consumedSharedFileNames.has(name);
      const files = (await phone.files.list(folder)).filter(isNew);
      if (files.length === 0) return;
      for (const { name } of files) this._consumedSharedFileNames.add(name);
      await jsonStore.set(CONSUMED, [...this._consumedSharedFileNames].slice(-CONSUMED_REMEMBERED));
      const items = await Promise.all(files.map(sharedItem));
      this._enterShareMode(items);
      this.postSystemNotification(invitationFor(items[0]!));
    } catch (error) {
      timestampedLog('[file] shared items can not be read:', (error as Error).message);
    }
  },

  _enterShareMode(sharedContent: SharedContent[]): void {
    if (sharedContent.length === 0) return;
    // It may have taken a while to copy. Whoever is next can share it, as soon as they are signed in.
    if (this.unmounted) return this.app.tell((root) => root._enterShareMode(sharedContent));
    this._sharedWith.clear();
    // On the home screen this would be the way out of share mode.
    if (this.currentRoute !== '/ready' && this.state.accountId) this.changeRoute('/ready', 'back to home');
    this.setState({
      sharedContent,
      forwardContent: [],
      sourceContact: null,
      selectedContact: null,
      selectedContacts: [],
      shareToContacts: true,
    });
  },

  /** When the app leaves the front. What still waits for its receivers, or is just being sent, stays for the next time. */
  async purgeSharedFiles(): Promise<void> {
    if (this._isSharing || this._shareToOpen || this.state.sharedContent.length > 0) return;
    phone.sharing.forgetShare();
    const copies = this.sharedAndroidFiles.splice(0);
    const purges = copies.map((path) => phone.files.remove(path));
    const { SharedDataModule } = phone.modules;
    if (SharedDataModule) purges.push(SharedDataModule.purgeAppGroupContainer());
    for (const purge of await Promise.allSettled(purges)) {
      if (purge.status === 'rejected') timestampedLog('[file] a shared file stays:', String(purge.reason));
    }
  },
});

/** The other app may take its file back: this one works with a copy. */
async function takeSharedItem(root: Nuvra, { fileName, text, type, uri }: SharedItem): Promise<SharedContent | null> {
  const words = uri && isLink(uri) ? uri : text;
  if (words) return { mimeType: 'text/plain', text: words };
  if (!uri) return null;
  const path = `${phone.files.caches}/shared-${phone.crypto.uuid()}`;
  try {
    await phone.files.copy(uri, path);
  } catch (error) {
    timestampedLog('[file] a shared file can not be read:', (error as Error).message);
    return null;
  }
  root.sharedAndroidFiles.push(path);
  return { path, fileName: fileName || uri.split('/').at(-1)!, ...(type && { mimeType: type }) };
}

const invitationFor = ({ path, text }: SharedContent): string =>
  `Share ${path ? 'file' : isLink(text) ? 'web link' : 'text'} with contacts`;

async function sharedItem({ name, path }: FileEntry): Promise<SharedContent> {
  const fileName = name.replace(SHARED, '');
  if (fileName === 'text.txt') return { mimeType: 'text/plain', text: await phone.files.readText(path) };
  const mimeType = await sniffFileType(path);
  return { path, fileName, ...(mimeType && { mimeType }) };
}
