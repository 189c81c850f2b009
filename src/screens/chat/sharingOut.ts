import type { ChatMessage } from '../../foundation/chatMessage';
import { isAudio, isVideo, withoutAsc } from '../../foundation/fileKinds';
import { ownFile } from '../../foundation/ownFiles';
import { pathSegment } from '../../foundation/pathSegment';
import type { ShareOptions } from '../../platform/pickers';
import { phone } from '../../platform/phone';
import { chatOperations } from './chatOperations';
import { placeOf, placeText } from './placeActions';
import { plainText } from './plainText';

/** Messages and files on their way into other apps. */
export const sharingOut = chatOperations({
  async handleShare(message: ChatMessage, email = false): Promise<void> {
    const subject = 'Tesmo shared message';
    const text = plainText(message);
    if (email) return this._mail(subject, text || subject);
    if (this.bursts.imageGroups.has(message._id)) return this._shareBurst(message);
    if (message.metadata.filename) return this._shareFile(message);
    await this._showShareSheet({ title: 'Share message', subject, message: text });
  },

  async _mail(subject: string, body: string): Promise<void> {
    const link = `mailto:?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`;
    await phone.app.open(link).catch((error: Error) => console.log('No mail:', error.message));
  },

  async _shareFile(message: ChatMessage): Promise<void> {
    const { kind, name } = sharedName(message, new Date());
    const { filetype: type } = message.metadata;
    try {
      const url = await lentFile(message, name);
      const file = { title: 'Share via', subject: `${kind} ${name}`, url, filename: name, ...(type && { type }) };
      await this._showShareSheet(file);
    } catch (error) {
      this.props.postSystemNotification(`Error reading file: ${(error as Error).message}`);
    }
  },

  /** Those that are on this phone. */
  async _shareBurst(message: ChatMessage): Promise<void> {
    const urls = await this._lentFiles(this._chosenOf(message));
    if (urls.length > 0) await this._showShareSheet({ title: 'Share images', urls });
  },

  /** From a gallery. */
  async shareSelectedMedia(ids: readonly string[]): Promise<void> {
    const urls = await this._lentFiles(ids);
    if (urls.length > 0) await this._showShareSheet({ title: 'Share', urls });
    else console.log('shareSelectedMedia: no shareable urls (selection had no downloaded files)');
  },

  async _lentFiles(ids: readonly string[]): Promise<string[]> {
    const urls: string[] = [];
    for (const file of this._inOrder(ids)) {
      const name = (file.metadata.filename ?? '').split(/[/\\]/).at(-1) || `file-${Date.now()}`;
      const url = await lentFile(file, name).catch((error: Error) => console.log('Not shared:', error.message));
      if (url) urls.push(url);
    }
    return urls;
  },

  async _sharePlace(message: ChatMessage): Promise<void> {
    const place = placeOf(message);
    if (place)
      await this._showShareSheet({ title: 'Share location', message: placeText(place, message.metadata.timestamp) });
  },

  async _showShareSheet(content: ShareOptions): Promise<void> {
    try {
      await phone.sharing.share(content);
    } catch (error) {
      const why = (error as Error).message;
      if (!why.includes('did not share')) this.props.postSystemNotification(`Error sharing data: ${why}`);
    }
  },
});

/** What another app gets to see. Android lends no file from the app's own folders. */
async function lentFile({ metadata }: ChatMessage, name: string): Promise<string> {
  const file = ownFile(metadata.local_url);
  if (!file) throw new Error('The file is not on this device');
  if (phone.device.os !== 'android') return `file://${file}`;
  // Two pictures may have the same name.
  const folder = `${phone.files.caches}/shared/${phone.crypto.uuid()}`;
  const copy = `${folder}/${pathSegment(name)}`;
  await phone.files.makeFolder(folder);
  await phone.files.copy(file, copy);
  return `file://${copy}`;
}

/** Pictures, sounds and videos are named for the moment: their own names mean nothing to people. */
export function sharedName({ image, metadata }: ChatMessage, now: Date): { kind: string; name: string } {
  const name = withoutAsc(metadata.filename ?? '')
    .split(/[/\\]/)
    .at(-1)!;
  const extension = name.slice(Math.max(0, name.lastIndexOf('.')));
  const named = (kind: string, what: string): { kind: string; name: string } => ({
    kind,
    name: `${stampOf(now)}-${what}${extension}`,
  });
  if (image) return named('Photo', 'Image');
  if (isAudio(name)) return named('Audio message', 'AudioMessage');
  return isVideo(name) ? named('Video', 'Video') : { kind: 'File', name };
}

/** "20260305-120000" */
function stampOf(date: Date): string {
  const local = new Date(date.getTime() - 60_000 * date.getTimezoneOffset());
  return local.toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '-');
}
