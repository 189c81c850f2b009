import { withTag } from '../../contacts/contactTags';
import { isSameAddress } from '../../contacts/conversationRows';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { parseChatMetadata } from '../../foundation/chatMetadata';
import { FILE, METADATA } from '../../foundation/contentTypes';
import { rowsOf } from '../../foundation/database';
import type { FileTransferMetadata } from '../../foundation/fileTransferMetadata';
import { timestampedLog } from '../../foundation/log';
import { isPgpEncryptedBody } from '../../foundation/messageBody';
import { isRecord, textOrEmpty } from '../../foundation/outsideInput';
import { parseOutsideJson } from '../../foundation/outsideJson';
import type { MetadataRecord } from '../../messaging/metadataRecords';
import { canonicalPeerUri } from '../../messaging/peerAddresses';
import type { JournalEntry, Message } from '../../nuvrartc/types';
import type { Row } from '../../platform/database';

type Fields = Record<string, unknown>;
interface Party {
  uri: string;
  displayName: string;
}

const recordingNames = ['audio-recording-', 'nuvra-call-recording-', 'nuvra-conf-recording-'];

/** Recordings from the user's other devices find their chat: note, file and waveform come in any order. */
export const placingRecordings = operations({
  async placeCallRecording(note: MetadataRecord): Promise<void> {
    const id = textOrEmpty(note['fileTransferId']);
    if (!id || !isPgpEncryptedBody(note.value)) return timestampedLog('[call] call_recording note is not usable');
    const session = this._session;
    const { accountId: account } = this.state;
    const party = await openRecordingNote(this, note.value);
    if (!party || isSameAddress(party.uri, account) || !session.lasts) return;
    this._callRecordingParties.set(id, party.uri);
    try {
      await this.ExecuteQuery(
        `update messages set from_uri = ?1, to_uri = ?2, direction = 'incoming'
         where account = ?2 and related_msg_id = ?3 and content_type = '${METADATA}' and from_uri = ?2 and to_uri = ?2`,
        [party.uri, account, id],
      );
      const found = await this.ExecuteQuery(
        `select from_uri, content, metadata, unix_timestamp from messages
         where account = ? and msg_id = ? and content_type = '${FILE}'`,
        [account, id],
      );
      const [row] = rowsOf(found);
      if (row && !isSameAddress(textOrEmpty(row['from_uri']), party.uri)) await moveRecording(this, id, row, party);
    } catch (error) {
      timestampedLog('placeCallRecording error:', error);
    }
  },

  /** Answers with whom the recording was made, and makes the message one of theirs. */
  _rerouteCallRecording(message: Message | JournalEntry, body: string | null = null): string | null {
    const { content, contentType, id } = message;
    if (contentType !== FILE && contentType !== METADATA) return null;
    const text = body ?? content;
    const about = isPgpEncryptedBody(text) ? null : parseOutsideJson(text);
    if (!isRecord(about)) return null;
    const { accountId: account } = this.state;
    let party: string | null;
    let displayName = '';
    if (contentType === FILE) {
      party = this._callRecordingPartyFor(textOrEmpty(about['transfer_id']) || id, about);
      displayName = isRecord(about['call_recording_party'])
        ? textOrEmpty(about['call_recording_party']['displayName'])
        : '';
    } else {
      const key = textOrEmpty(about['fileTransferId']) || textOrEmpty(about['messageId']);
      party = this._callRecordingParties.get(key) ?? null;
    }
    if (!party || isSameAddress(party, account)) return null;
    const sender = { uri: party, displayName: displayName || party };
    Object.assign(message, { sender, receiver: account, call_recording_rerouted: true });
    if (contentType === FILE) timestampedLog('[call] recording', id, 'filed in the chat with', party);
    return party;
  },

  _callRecordingPartyFor(id: string, file: Fields): string | null {
    const named = file['call_recording'] === true && isRecord(file['call_recording_party']);
    const told = named ? textOrEmpty((file['call_recording_party'] as Fields)['uri']) : '';
    const party = this._callRecordingParties.get(id) || canonicalPeerUri(told);
    return party && !isSameAddress(party, this.state.accountId) ? party : null;
  },

  _looksLikeCallRecording(file: unknown): boolean {
    if (!isRecord(file)) return false;
    if (file['call_recording'] === true || this._callRecordingParties.has(textOrEmpty(file['transfer_id'])))
      return true;
    const name = textOrEmpty(file['filename']).toLowerCase();
    return recordingNames.some((start) => name.startsWith(start));
  },
});

async function openRecordingNote(root: Nuvra, sealed: string): Promise<Party | null> {
  const { accountId, keys } = root.state;
  try {
    const opened = parseOutsideJson(await root._openText(sealed, accountId, keys?.private ?? ''));
    if (!isRecord(opened)) return null;
    const uri = canonicalPeerUri(textOrEmpty(opened['uri']));
    return uri ? { uri, displayName: textOrEmpty(opened['display_name']) || uri } : null;
  } catch {
    timestampedLog('[call] call_recording note cannot be opened — ignoring');
    return null;
  }
}

async function moveRecording(root: Nuvra, id: string, row: Row, party: Party): Promise<void> {
  const { accountId: account, selectedContact } = root.state;
  const former = textOrEmpty(row['from_uri']);
  const file = parseChatMetadata(textOrEmpty(row['content']) || textOrEmpty(row['metadata']));
  const text = JSON.stringify({ ...file, sender: party, direction: 'incoming', call_recording: true });
  await root.ExecuteQuery(
    `update messages set from_uri = ?, to_uri = ?, direction = 'incoming', content = ?,
       metadata = iif(ifnull(metadata, '') = '', metadata, ?) where account = ? and msg_id = ?`,
    [party.uri, account, text, text, account, id],
  );
  timestampedLog('[call] recording', id, 'moves from the chat with', former, 'to', party.uri);
  if (selectedContact && root._isOpenChat(party.uri)) void root.getMessages(selectedContact);
  else if (selectedContact) root._removeContactMessages([id]);
  await root._applyPendingPeaks(id);
  await followMovedRecording(root, id, party.uri, former, Number(row['unix_timestamp']) * 1000 || Date.now());
  if (file) void root.autoDownloadFile({ ...(file as FileTransferMetadata), sender: party, direction: 'incoming' });
}

async function followMovedRecording(
  root: Nuvra,
  id: string,
  party: string,
  former: string,
  time: number,
): Promise<void> {
  const [receiver, owner] = [party, former].map((one) => root.lookupContact(one));
  if (receiver)
    await root.changeContact(
      receiver.id,
      ({ tags, timestamp }) =>
        time > timestamp.getTime()
          ? { timestamp: new Date(time), direction: 'incoming', lastMessageId: id, tags: withTag(tags, 'messages') }
          : null,
      'placeCallRecording',
    );
  if (!owner) return;
  const newest = await root._newestMessageMsForUri(former);
  await root.changeContact(
    owner.id,
    ({ lastMessageId, timestamp }) => ({
      ...(lastMessageId === id && { lastMessage: null, lastMessageId: null }),
      ...(newest > 0 && newest < timestamp.getTime() && { timestamp: new Date(newest) }),
    }),
    'placeCallRecording',
  );
}
