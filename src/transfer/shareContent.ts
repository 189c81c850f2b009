import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import type { ChatMessage } from '../foundation/chatMessage';
import { FILE } from '../foundation/contentTypes';
import { withoutAsc } from '../foundation/fileKinds';
import type { FileTransferMetadata } from '../foundation/fileTransferMetadata';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';
import type { PickedFile } from './fileMessage';
import type { SharedContent } from './state';
import { loadLocalCopy } from './transferPaths';

/** A text or a file on its way to somebody, or to several. */
type Content = { text: string; contentType: string } | { file: PickedFile; fullSize?: boolean };
interface Parcel {
  content: Content;
  /** What was shared or forwarded, as the state has it. */
  item: SharedContent | ChatMessage;
}

/** Share mode: the user picks who gets what was shared with the app, or forwarded. */
export const sharingContent = operations({
  /** Something shared into the app, or forwarded, waits for its receivers. */
  get sharingAction(): boolean {
    return this.state.sharedContent.length > 0 || this.state.forwardContent.length > 0;
  },

  /** From the chat with `_source`, which comes back afterwards. */
  forwardMessages(messages: ChatMessage[], _source: string): void {
    this._sharedWith.clear();
    this.setState(({ selectedContact }) => ({
      forwardContent: messages,
      sharedContent: [],
      sourceContact: selectedContact,
      selectedContact: null,
      selectedContacts: [],
      shareToContacts: true,
    }));
  },

  /** To everybody at once, each file as a transfer of its own. */
  async shareContent(): Promise<void> {
    const { selectedContacts } = this.state;
    if (this._isSharing || selectedContacts.length === 0) return;
    this._isSharing = true;
    const missed: string[] = [];
    try {
      const parcels = await this._pack();
      for (const address of selectedContacts) if (!(await sendParcels(this, address, parcels))) missed.push(address);
    } finally {
      this._isSharing = false;
    }
    if (missed.length === 0) return this.endShareContent();
    this.setState({ selectedContacts: missed });
    this.postSystemNotification('Sharing failed, please try again');
  },

  async _pack(): Promise<Parcel[]> {
    const { forwardContent, resizeContent, sharedContent } = this.state;
    const shared = sharedContent.map((item) => ({ item, content: packShared(item, !resizeContent) }));
    const packed = await Promise.all(forwardContent.map((message) => packMessage(this, message)));
    if (packed.includes(null)) this.postSystemNotification('Original file not available anymore');
    const forwarded = packed.flatMap((content, index) => (content ? [{ item: forwardContent[index]!, content }] : []));
    return [...shared, ...forwarded];
  },

  /** Back to the chat that it began in, or to the one that got something. */
  endShareContent(): void {
    if (!this.state.shareToContacts && !this.sharingAction) return;
    this.setState(({ selectedContacts, sourceContact }) => {
      const [receiver, ...others] = selectedContacts;
      const only = receiver && others.length === 0 ? this.lookupContact(receiver) : null;
      return {
        selectedContact: sourceContact ?? only,
        sharedContent: [],
        forwardContent: [],
        selectedContacts: [],
        sourceContact: null,
        shareToContacts: false,
      };
    });
  },

  /** Whether pictures and videos are made smaller before they are sent. */
  toggleResizeContent(): void {
    this.setState({ resizeContent: !this.state.resizeContent });
  },
});

/** False when something stays behind. The next try goes on there. */
async function sendParcels(root: Nuvra, address: string, parcels: Parcel[]): Promise<boolean> {
  const sent = root._sharedWith.get(address) ?? new Set();
  root._sharedWith.set(address, sent);
  try {
    for (const { content, item } of parcels) {
      if (sent.has(item)) continue;
      if (!(await sendParcel(root, address, content))) return false;
      sent.add(item);
    }
    return true;
  } catch (error) {
    timestampedLog('[file] was not shared with', address, (error as Error).message);
    return false;
  }
}

/** Null for a file that is not here, or still sealed. */
async function packMessage(
  root: Nuvra,
  { contentType, html, image, metadata, text }: ChatMessage,
): Promise<Content | null> {
  if (metadata.filename) {
    const { duration, filename, filetype: fileType, height, width } = metadata;
    const copy = await loadLocalCopy(root.state.accountId, metadata as FileTransferMetadata);
    if (!copy || copy.path.endsWith('.asc')) return null;
    const measures = { ...(width && { width }), ...(height && { height }), ...(duration && { duration }) };
    return { file: { uri: copy.path, fileName: withoutAsc(filename), ...(fileType && { fileType }), ...measures } };
  }
  if (image?.startsWith('data:')) return { file: await keepInlinePicture(image, contentType) };
  return html ? { text: html, contentType: 'text/html' } : { text: text ?? '', contentType: 'text/plain' };
}

async function sendParcel(root: Nuvra, address: string, content: Content): Promise<boolean> {
  if ('text' in content) {
    return root.sendMessage(address, textMessage(content.text, content.contentType), content.contentType);
  }
  const message = await root.file2ChatMessage(content.file, address);
  if (message && content.fullSize) message.metadata.fullSize = true;
  return !!message && root.sendMessage(address, message, FILE);
}

const packShared = ({ fileName, mimeType, path, text }: SharedContent, fullSize: boolean): Content =>
  path
    ? { file: { uri: path, ...(fileName && { fileName }), ...(mimeType && { fileType: mimeType }) }, fullSize }
    : { text: text ?? '', contentType: 'text/plain' };

/** Older clients send pictures as messages. They go on as files. */
async function keepInlinePicture(data: string, fileType: string): Promise<PickedFile> {
  const uri = `${phone.files.caches}/forwarded-${phone.crypto.uuid()}`;
  await phone.files.writeBase64(uri, data.slice(data.indexOf(',') + 1));
  return { uri, fileType, fileName: `picture.${fileType.split('/')[1]}` };
}

function textMessage(text: string, contentType: string): ChatMessage {
  const id = phone.crypto.uuid();
  const createdAt = new Date();
  return { _id: id, key: id, text, contentType, createdAt, direction: 'outgoing', metadata: {}, user: {} };
}
