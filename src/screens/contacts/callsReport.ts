import { isConferenceUri } from '../../foundation/addresses';
import type { Listed } from './contactListRules';

const SAMPLE = 8;

/** Support reads from the console why somebody is missing among the calls, or has slipped in. */
export function reportCalls(contacts: readonly Listed[], shown: number, targetUri: string): void {
  const called = contacts.filter(({ lastCallTimestamp }) => lastCallTimestamp);
  const tagged = contacts.filter(({ tags }) => tags.includes('calls'));
  const counts = {
    source: contacts.length,
    withLastCallTs: called.length,
    withCallsTag: tagged.length,
    groupOnly: tagged.filter(({ lastCallTimestamp }) => !lastCallTimestamp).length,
    confWithTs: called.filter(({ uri }) => isConferenceUri(uri)).length,
    shown,
    targetUri: targetUri || '(none)',
  };
  const sample = called.slice(0, SAMPLE).map(({ lastCallTimestamp, tags, uri }) => {
    const time = new Date(Number(lastCallTimestamp)).toJSON();
    return `${uri}#ts=${time}${tags.includes('calls') ? '' : ' [no calls tag]'}`;
  });
  const texts = Object.entries(counts).map(([name, value]) => `${name}=${value}`);
  console.log('[calls-diag]', texts.join(' '));
  console.log('[calls-diag] withLastCallTs sample:', sample.join(', ') || '(none)');
}
