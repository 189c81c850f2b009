import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import type { ChatMessage } from '../../foundation/chatMessage';
import { FILE, METADATA } from '../../foundation/contentTypes';
import { beautyFileNameForBubble, RECORDING_NOT_SAVED } from '../../foundation/fileCaptions';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import { timestampedLog } from '../../foundation/log';
import { pathSegment } from '../../foundation/pathSegment';
import type { SpectrumRecord } from '../../foundation/spectrumRecord';
import { rowTimes } from '../../messaging/messageRows';
import { canonicalPeerUri } from '../../messaging/peerAddresses';
import { phone } from '../../platform/phone';

export interface CallRecordingFile {
  /** Null when the phone has none to show for it. */
  filePath: string | null;
  remoteUri: string;
  remoteDisplayName: string | null;
  durationSec: number;
  peaks: { l: number[]; r: number[] } | null;
  spectrum?: SpectrumRecord | null | undefined;
}

/** A recording lies in the chat with whom it was made, as if they had sent it, and goes to the user's own devices alone. */
export const savingRecordings = operations({
  async saveCallRecording(recording: CallRecordingFile): Promise<void> {
    const { durationSec, filePath, peaks, remoteDisplayName, remoteUri, spectrum } = recording;
    const { accountId: account } = this.state;
    const party = canonicalPeerUri(this._callPeer(remoteUri ?? ''));
    if (!filePath || !party || !account) return this.postSystemNotification(RECORDING_NOT_SAVED);
    const source = filePath.replace(/^file:\/\//, '');
    const id = phone.crypto.uuid();
    const filename = source.split(/[/\\]/).at(-1)!.replace(/[\s:]/g, '_');
    const path = await fileAway(source, [account, account, id].map(pathSegment), filename);
    const stat = path && (await phone.files.stat(path).catch(() => null));
    if (!path || !stat) return this.postSystemNotification(RECORDING_NOT_SAVED);
    const displayName = remoteDisplayName || party;
    const file: FileTransferMetadata = {
      path,
      local_url: path,
      filename,
      sender: { uri: party, displayName },
      receiver: { uri: account },
      transfer_id: id,
      direction: 'incoming',
      filesize: stat.size,
      filetype: /\.(?:ogg|opus)$/.test(filename) ? 'audio/ogg' : 'audio/mp4',
      duration: durationSec || 0,
      call_recording: true,
      ...(peaks && { peaks }),
      ...(spectrum?.data && { spectrum }),
    };
    const createdAt = new Date();
    const shown = bubbleOf(file, createdAt);
    const metadata = JSON.stringify(file);
    const outcome = await this._insertMessageRow({
      account,
      encrypted: 0,
      msg_id: id,
      ...rowTimes(createdAt),
      content: metadata,
      content_type: FILE,
      metadata,
      from_uri: party,
      to_uri: account,
      direction: 'incoming',
      pending: 0,
      sent: 0,
      received: 1,
      related_msg_id: null,
      related_action: null,
      local_url: path,
      category: this._classifyMessageCategory(FILE, metadata, null, null),
      has_link: 0,
    });
    if (outcome !== 'stored') this.postSystemNotification(RECORDING_NOT_SAVED);
    if (outcome !== 'stored' || !this._isSignedIn(account)) return;
    this._appendContactMessage(party, shown);
    // Without room for it here, there is none for the copy that is sent either.
    if (path === source) return timestampedLog('[call] recording', id, 'stays on this phone');
    void this.sendCallRecordingNote(account, id, party, displayName, durationSec);
    void copyToOwnDevices(this, file, createdAt);
    if (peaks) void this.sendPeaksMessage(account, id, peaks);
  },

  /** The party never travels in clear. */
  async sendCallRecordingNote(
    own: string,
    id: string,
    party: string,
    displayName: string | null,
    seconds: number,
  ): Promise<void> {
    if (!own || !id || !party) return;
    const about = {
      uri: party,
      ...(displayName && { display_name: displayName }),
      ...(seconds && { duration: seconds }),
    };
    const key = this.state.keys?.public;
    let value: string;
    try {
      if (!key) throw new Error('there is no key');
      value = await phone.pgp.encrypt(JSON.stringify(about), key);
    } catch (error) {
      return timestampedLog(
        '[call] cannot seal the recording note for',
        id,
        '— the party does not go out in clear:',
        (error as Error).message,
      );
    }
    const createdAt = new Date();
    const record = { fileTransferId: id, action: 'call_recording', value, timestamp: createdAt.toISOString() };
    const noteId = phone.crypto.uuid();
    const note = { _id: noteId, key: noteId, createdAt, direction: 'outgoing' as const, contentType: METADATA };
    await this.sendMessage(own, { ...note, text: JSON.stringify(record), metadata: record, user: {} }, METADATA);
  },
});

/** Where it lies now; null when it is nowhere. A file that can't be moved stays where it is, and its row names that place. */
async function fileAway(source: string, folders: string[], filename: string): Promise<string | null> {
  const folder = [phone.files.documents, ...folders].join('/');
  const path = `${folder}/${filename}`;
  try {
    await phone.files.makeFolder(folder);
    await phone.files.move(source, path);
    return path;
  } catch (error) {
    timestampedLog('[call] recording stays at', source, ':', (error as Error).message);
    return (await phone.files.exists(source)) ? source : null;
  }
}

function bubbleOf(file: FileTransferMetadata, createdAt: Date): ChatMessage {
  const { direction = 'incoming', sender, transfer_id: id } = file;
  return {
    _id: id,
    key: id,
    text: beautyFileNameForBubble(file),
    metadata: { ...file },
    createdAt,
    direction,
    contentType: FILE,
    audio: file.path,
    received: true,
    user: { _id: sender.uri, name: sender.displayName ?? sender.uri },
  };
}

/** The row of the recording stays the only one: the copy on its way out has the same id. */
async function copyToOwnDevices(root: Nuvra, file: FileTransferMetadata, createdAt: Date): Promise<void> {
  const { accountId: account } = root.state;
  const copy: FileTransferMetadata = {
    ...file,
    local_url: null,
    sender: { uri: account },
    receiver: { uri: account },
    direction: 'outgoing',
    preview: false,
    call_recording_party: file.sender,
  };
  const { transfer_id: id } = file;
  const message = { ...bubbleOf(copy, createdAt), _id: id, user: {} };
  if (await root._stageFile(account, message)) void root.uploadFile(message.metadata as FileTransferMetadata);
  else timestampedLog('[call] recording', id, 'stays on this phone');
}
