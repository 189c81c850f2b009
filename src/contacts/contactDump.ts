import { operations } from '../core/operations';
import { rowsOf } from '../foundation/database';
import { timestampedLog } from '../foundation/log';
import type { Row } from '../platform/database';
import { splitUris } from './addressForms';

/** A few milliseconds of logging at a time. */
const ROWS_IN_ONE_GO = 50;

/** For whoever has to find out from a log why a contact looks as it does. */
export const contactDump = operations({
  async _abDumpContactStore(label = 'startup'): Promise<void> {
    const { accountId } = this.state;
    const dump = `${accountId}|${label}`;
    if (!accountId || this._abStoreDumped.has(dump)) return;
    this._abStoreDumped.add(dump);
    try {
      const query = `select contact_id, remote_id, uri, uris, name, tags, organization, email, substr(public_key, 1, 1) as public_key
        from contacts where account = ? order by uri collate nocase`;
      const rows = rowsOf(await this.ExecuteQuery(query, [accountId]));
      timestampedLog('[ab] [dump]', rows.length, 'contacts of', accountId, label);
      for (const [index, row] of rows.entries()) {
        if (index % ROWS_IN_ONE_GO === 0) await this._yieldToEventLoop();
        timestampedLog('[ab] [dump]', dumpLine(row, this._abNameIsEcho));
      }
    } catch (error) {
      timestampedLog('[ab] [dump] failed:', error);
    }
  },
});

export function dumpLine(row: Row, isEcho: (name: string, address: string) => boolean): string {
  const field = (column: string): string => String(row[column] ?? '');
  const [name, uri] = [field('name'), field('uri')];
  const others = splitUris(row).map((address) => address.trim().toLowerCase());
  const further = new Set(others.filter((address) => address && address !== uri.toLowerCase()));
  const repeated = [...further].filter((address) => others.indexOf(address) !== others.lastIndexOf(address));
  return [
    uri || '(no address)',
    name ? `"${name}"${isEcho(name, uri) ? ' (echo)' : ''}` : '(no name)',
    field('contact_id'),
    field('remote_id') || '(local only)',
    further.size > 0 && `also: ${[...further].join(', ')}`,
    repeated.length > 0 && `duplicates: ${repeated.join(', ')}`,
    field('tags') && `tags: ${field('tags')}`,
    field('organization'),
    field('email'),
    field('public_key') && 'has a public key',
  ]
    .filter(Boolean)
    .join(' | ');
}
