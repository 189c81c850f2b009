import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { parseChatMetadata } from '../foundation/chatMetadata';
import { FILE } from '../foundation/contentTypes';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import { isPathSegment } from '../foundation/pathSegment';
import type { Row } from '../platform/database';
import { phone } from '../platform/phone';

export interface MisplacedFile {
  id: string;
  /** As the message names it. */
  url: string;
  peer: string;
  /** Below the peer's folder. */
  rest: string;
}

/** Messages that look for their file in another peer's folder than the one in which it lies. */
export const filePathRepair = operations({
  _repairMovedFilePaths(): Promise<void> {
    return this._onceForAccount('ft_path_repair_v1.', async (account) => {
      const query = `select msg_id, from_uri, to_uri, metadata, local_url from messages
        where account = ? and content_type = '${FILE}'`;
      const rows = rowsOf(await this.ExecuteQuery(query, [account]));
      const misplaced = rows.flatMap((row) => misplacedFile(row, account) ?? []);
      let repaired = 0;
      for (const file of misplaced) if (await repairFilePath(this, account, file)) repaired += 1;
      timestampedLog('[ft-repair]', repaired, 'of', misplaced.length, 'file paths repaired');
    });
  },
});

async function repairFilePath(root: Nuvra, account: string, { id, peer, rest, url }: MisplacedFile): Promise<boolean> {
  const { documents, exists } = phone.files;
  const found = `${documents}/${account}/${peer}/${rest}`;
  if ((await exists(url)) || !(await exists(found))) return false;
  await root.ExecuteQuery(
    `update messages set
        local_url = case when local_url != '' then ?1 else local_url end,
        metadata = case when json_extract(nullif(metadata, ''), '$.local_url') != ''
          then json_set(metadata, '$.local_url', ?1) else metadata end
      where account = ?2 and msg_id = ?3`,
    [url.startsWith('file://') ? `file://${found}` : found, account, id],
  );
  return true;
}

/** Null when the message names its own peer's folder, or none that can be trusted: the path came from outside. */
export function misplacedFile(row: Row, account: string): MisplacedFile | null {
  const metadata = parseChatMetadata(String(row['metadata'] || '{}'));
  const url = String(metadata?.local_url || row['local_url'] || '');
  const peer = row['from_uri'] === account ? row['to_uri'] : row['from_uri'];
  const home = url.indexOf(`/${account}/`);
  const [folder, ...rest] = home < 0 ? [] : url.slice(home + account.length + 2).split('/');
  if (!metadata || !folder || folder === peer || !isPathSegment(peer) || !rest.every(isPathSegment)) return null;
  return { id: String(row['msg_id']), url, peer, rest: rest.join('/') };
}
