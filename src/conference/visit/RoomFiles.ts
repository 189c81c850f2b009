import type { ChatMessage } from '../../foundation/chatMessage';
import type { Belongings } from '../../foundation/belongings';
import { FILE } from '../../foundation/contentTypes';
import { beautyFileNameForBubble } from '../../foundation/fileCaptions';
import { fileKind } from '../../foundation/fileKinds';
import { timestampedLog } from '../../foundation/log';
import { fileOfMessage, fileViewUrl } from '../../foundation/ownFiles';
import { textOf } from '../../foundation/outsideInput';
import { pathSegment } from '../../foundation/pathSegment';
import { safeFileName } from '../../messaging/stagedFiles';
import type { ConferenceCall, SharedFile } from '../../nuvrartc/types';
import type { DownloadTask } from '../../platform/http';
import { phone } from '../../platform/phone';
import { sniffFileType } from '../../transfer/fileTypes';
import { hidePlace } from '../../transfer/shrinkMedia';
import { plainAddress } from './roomPeople';
import type { RoomVisit } from './RoomVisit';

export interface PickedFile {
  uri: string;
  fileName?: string | null;
  fileSize?: number;
  type?: string | null;
}

const NAME_TAKEN = 409;

const lastSegment = (path: string): string => path.split(/[/\\]/).at(-1) ?? '';
const percent = (done: number, total: number): number => Math.min(100, Math.max(0, Math.ceil((done / total) * 100)));

/** "image (2).jpg": names of a room's files differ, whatever their case. */
export function freeName(name: string, taken: readonly string[]): string {
  const known = new Set(taken.map((one) => one.toLowerCase()));
  const [, start = name, ending = ''] = /^(.+?)(\.\w+)?$/.exec(name) ?? [];
  for (let number = 1; ; number += 1) {
    const wanted = number === 1 ? name : `${start} (${number})${ending}`;
    if (!known.has(wanted.toLowerCase())) return wanted;
  }
}

/** What people share in a room. Transfers go on while the user looks at something else. */
export class RoomFiles {
  private readonly downloads = new Map<string, DownloadTask>();
  /** By the user, for as long as they are there. */
  private readonly deleted = new Set<string>();

  constructor(private readonly visit: RoomVisit) {}

  follow(conference: ConferenceCall, owned: Belongings): void {
    const announced = (files: SharedFile[]): void => {
      // The room names all its files to whoever comes: those are no news.
      const isNews = conference.state === 'established';
      for (const { session } of files) if (isNews && session !== conference.id) this.visit.chat.countUnread();
      this.list(files);
    };
    conference.on('fileSharing', announced);
    owned.add(() => conference.off('fileSharing', announced));
    this.list(conference.sharedFiles);
  }

  /** `refused`: names that somebody else was quicker with. */
  async share(picked: PickedFile, refused: readonly string[] = []): Promise<void> {
    const { fileName, type, uri } = picked;
    const { account, call, chat, room } = this.facts();
    const source = uri.replace(/^file:\/\//, '');
    const taken = call.sharedFiles.map(({ filename }) => filename);
    const filename = freeName(fileName || lastSegment(source), [...taken, ...refused, ...this.namesOnTheirWay()]);
    const stat = await phone.files.stat(source).catch(() => null);
    if (!stat) return timestampedLog('[conference upload] cannot be read:', filename);
    const id = this.idOf(call.id, filename);
    const message = this.messageOf(id, {
      filename,
      filesize: stat.size,
      sender: { uri: account },
      direction: 'outgoing',
      progress: 0,
      ...(type && { filetype: type }),
    });
    message.pending = true;
    chat.put([message]);
    const path = this.pathOf(id, filename);
    try {
      await phone.files.makeFolder(path.slice(0, path.lastIndexOf('/')));
      await phone.files.copy(source, path);
      const filetype = type || (await sniffFileType(path)); // a picture may come as a document
      await hidePlace(path, { filename, ...(filetype && { filetype }) });
      this.showAs(message, path);
      await this.visit.host.saveConferenceMessage(room, message);
      const headers = { 'Content-Type': type || 'application/octet-stream' };
      const progress = (sent: number, total: number): void => this.change(message, { progress: percent(sent, total) });
      const { status } = await phone.transfers.upload(this.addressOf(filename), path, headers, progress).done;
      if (status === NAME_TAKEN) {
        await this.remove(message);
        return await this.share(picked, [...refused, filename]);
      }
      if (status < 200 || status > 299) throw new Error(`The server answers ${status}`);
      timestampedLog('[conference upload] complete', filename, status);
      this.change(message, { progress: null }, { sent: true, received: true, pending: false, failed: false });
    } catch (error) {
      timestampedLog('Failed to upload file', filename, (error as Error).message);
      this.change(message, { progress: null }, { sent: true, received: false, pending: false, failed: true });
    }
    void this.visit.host.updateConferenceMessage(room, message);
  }

  /** Starts what isn't here, and stops what is on its way. */
  toggle(message: ChatMessage): void {
    const task = this.downloads.get(message._id);
    if (!task) return void this.fetch(message);
    task.stop();
    this.downloads.delete(message._id);
    this.change(message, { progress: null });
  }

  /** From this phone: it stays in the room for everybody else. */
  async remove(message: ChatMessage): Promise<void> {
    const { _id: id, metadata } = message;
    this.deleted.add(id);
    this.downloads.get(id)?.stop();
    this.downloads.delete(id);
    const path = fileOfMessage(id, metadata.local_url);
    if (path)
      await phone.files
        .remove(path)
        .catch((error: Error) => timestampedLog('Failed to delete local file', path, error.message));
    this.visit.chat.remove(id);
    await this.visit.host.deleteConferenceMessage(this.visit.room, message);
  }

  private list(files: readonly SharedFile[]): void {
    const { account, call, chat, room } = this.facts();
    for (const file of files) {
      const filename = lastSegment(file.filename);
      if (file.session === call.id || !filename || filename === '.' || filename === '..') continue;
      const uploader = plainAddress(file.uploader.uri);
      const id = this.idOfShared(file);
      if (this.deleted.has(id) || chat.messages.some(({ _id }) => _id === id)) continue;
      const shown = safeFileName(filename, id); // the room goes on knowing it by its own name
      const message = this.messageOf(id, {
        filename: shown,
        ...(shown !== filename && { nameInRoom: filename }),
        filesize: file.filesize,
        sender: { uri: uploader },
        direction: uploader === account ? 'outgoing' : 'incoming',
        progress: null,
      });
      // From another phone of the user: it has left long ago, and nothing has failed because it isn't here.
      if (uploader === account) Object.assign(message, { sent: true, received: undefined });
      void this.settle(message, shown, room);
    }
  }

  /** What was listed in an earlier stay has its place in the chat; of the rest, pictures come by themselves. */
  private async settle(message: ChatMessage, filename: string, room: string): Promise<void> {
    const path = this.pathOf(message._id, filename);
    if (await phone.files.exists(path)) {
      this.showAs(message, path);
      message.received = true;
    }
    if ((await this.visit.host.saveConferenceMessage(room, message)) === 'known') return;
    this.visit.chat.put([message]);
    if (!message.metadata.local_url && fileKind(filename) === 'image') await this.fetch(message);
  }

  private async fetch(message: ChatMessage): Promise<void> {
    const { _id: id, metadata } = message;
    const filename = metadata.filename ?? '';
    const nameInRoom = textOf(metadata['nameInRoom']) ?? filename;
    // Files go with their conference, and by now another one may have the name.
    if (!this.visit.conference.sharedFiles.some((file) => this.idOfShared(file) === id))
      return this.fetched(message, null);
    const path = this.pathOf(id, filename);
    await phone.files.makeFolder(path.slice(0, path.lastIndexOf('/')));
    const running = (await phone.transfers.existing()).find((task) => task.id === id);
    const task = running ?? phone.transfers.download(id, this.addressOf(nameInRoom), path);
    this.downloads.set(id, task);
    this.change(message, { progress: 0 }, { failed: false });
    const over = (isHere: boolean): void => {
      if (this.downloads.get(id) !== task) return;
      this.downloads.delete(id);
      this.fetched(message, isHere ? path : null);
    };
    task.listen({
      progress: ({ bytesDownloaded, bytesTotal }) =>
        bytesTotal > 0 && this.change(message, { progress: percent(bytesDownloaded, bytesTotal) }),
      done: () => over(true),
      error: ({ error }) => {
        timestampedLog('download error:', filename, error);
        over(false);
      },
    });
  }

  private fetched(message: ChatMessage, path: string | null): void {
    if (path) this.showAs(message, path);
    else this.visit.chat.note('Download failed', false);
    this.change(message, { progress: null }, { received: path !== null, failed: path === null });
    void this.visit.host.updateConferenceMessage(this.visit.room, message);
  }

  /** Screens compare messages by their object. */
  private change(message: ChatMessage, metadata: object, more: Partial<ChatMessage> = {}): void {
    Object.assign(message.metadata, metadata);
    Object.assign(message, more);
    if (this.visit.chat.messages.some(({ _id }) => _id === message._id)) this.visit.chat.put([{ ...message }]);
  }

  private showAs(message: ChatMessage, path: string): void {
    message.metadata.local_url = path;
    const kind = fileKind(message.metadata.filename, message.metadata.filetype);
    if (kind !== 'other') message[kind] = fileViewUrl(path);
  }

  private messageOf(id: string, about: Record<string, unknown> & { direction: 'incoming' | 'outgoing' }): ChatMessage {
    const { room } = this.facts();
    const metadata = { transfer_id: id, receiver: { uri: room }, ...about } as ChatMessage['metadata'];
    const uploader = metadata.sender?.uri ?? '';
    return {
      _id: id,
      key: id,
      text: beautyFileNameForBubble({ ...metadata, filename: metadata.filename ?? '' }),
      createdAt: new Date(),
      direction: about.direction,
      contentType: FILE,
      metadata,
      sent: false,
      received: false,
      failed: false,
      pending: false,
      user: about.direction === 'outgoing' ? {} : { _id: uploader, name: uploader },
    };
  }

  private namesOnTheirWay(): string[] {
    return this.visit.chat.messages.flatMap(({ metadata, pending }) => (pending && metadata.filename) || []);
  }

  /** The same file may be shared again in the next conference, with another text. Within one stay, names differ. */
  private idOf(session: string, filename: string): string {
    return phone.crypto.md5([this.visit.room, session, filename].join('_'));
  }

  private idOfShared({ filename, session }: SharedFile): string {
    return this.idOf(session, lastSegment(filename));
  }

  private pathOf(id: string, filename: string): string {
    const { account, room } = this.facts();
    const folders = [account, 'conference', room, 'files', id, filename.toLowerCase()].map(pathSegment);
    return [phone.files.documents, ...folders].join('/');
  }

  /** The conference id is the right to read what others have shared, too. */
  private addressOf(filename: string): string {
    const { call, room } = this.facts();
    const segments = [room, call.id, filename].map(encodeURIComponent);
    return [this.visit.host.state.fileSharingUrl, ...segments].join('/');
  }

  private facts(): { account: string; call: ConferenceCall; chat: RoomVisit['chat']; room: string } {
    const { chat, conference: call, host, room } = this.visit;
    return { account: host.state.accountId, call, chat, room };
  }
}
