import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { rowsOf } from '../../foundation/database';
import type { MessageRow } from '../../foundation/messageConverters';
import { safeBody } from '../incomingMessages';
import { parseChunkMarker } from '../textChunks';
import { BUBBLE_COLUMNS } from './conversationPage';

/** The pieces of one text leave within the same moment. */
const SENT_WITHIN_SECONDS = 60;

/** Long texts that were stored piece by piece, because nobody could read them yet. */
export const storedPieces = operations({
  /** `pieces` can be read now. A text becomes one message once all of its pieces can. */
  async _joinStoredPieces(address: string, account: string, pieces: MessageRow[]): Promise<void> {
    const texts = new Map(pieces.map((piece) => [`${piece.from_uri} ${parseChunkMarker(piece.content)?.gid}`, piece]));
    for (const piece of texts.values()) await joinStoredText(this, address, account, piece);
  },
});

async function joinStoredText(root: Nuvra, address: string, account: string, piece: MessageRow): Promise<void> {
  const { content_type, direction, from_uri = null, unix_timestamp } = piece;
  const { gid, total } = parseChunkMarker(piece.content)!;
  const result = await root.ExecuteQuery(
    `select ${BUBBLE_COLUMNS} from messages where account = ? and unix_timestamp between ? and ?
       and from_uri = ? and direction = ? and content_type = ? and encrypted = 2`,
    [
      account,
      unix_timestamp - SENT_WITHIN_SECONDS,
      unix_timestamp + SENT_WITHIN_SECONDS,
      from_uri,
      direction,
      content_type,
    ],
  );
  const parts = (rowsOf(result) as unknown as MessageRow[])
    .map((row) => ({ row, piece: parseChunkMarker(row.content)! }))
    .filter((part) => part.piece?.gid === gid)
    .sort((one, other) => one.piece.idx - other.piece.idx);
  if (parts.length < total) return;
  const whole = parts.map((part) => part.piece.body).join('');
  const [first, ...others] = parts.map(({ row }) => row) as [MessageRow, ...MessageRow[]];
  const joined = { ...first, content: safeBody(content_type, whole) };
  await replacePieces(root, account, joined, others);
  await showJoined(root, address, joined, others);
}

async function replacePieces(root: Nuvra, account: string, joined: MessageRow, others: MessageRow[]): Promise<void> {
  const { content = null, content_type, msg_id } = joined;
  await Promise.all([
    root.ExecuteQuery('update messages set content = ?, has_link = ? where account = ? and msg_id = ?', [
      content,
      root._hasLinkInText(content_type, content),
      account,
      msg_id,
    ]),
    root.ExecuteQuery('delete from messages where account = ? and msg_id in (select value from json_each(?))', [
      account,
      JSON.stringify(others.map((one) => one.msg_id)),
    ]),
  ]);
}

async function showJoined(root: Nuvra, address: string, joined: MessageRow, others: MessageRow[]): Promise<void> {
  for (const { msg_id } of others) root._removeContactMessage(msg_id);
  const [message] = await root._convertRows([joined]);
  if (!message) return;
  root._patchContactMessage(message._id, message);
  root._renewPreview(
    address,
    message,
    [joined, ...others].map(({ msg_id }) => msg_id),
  );
}
