import type { Contact } from '../contacts/contact';
import { isDeletedContact } from '../contacts/deletionMarks';
import { isSameAddress } from '../contacts/conversationRows';
import { isIpDomain, isLocalDomain } from '../foundation/uriRules';
import type { Pass } from './Pass';

const categories = ['self', 'deleted', 'conference', 'junk', 'orphan-link', 'local-only'] as const;
type Category = (typeof categories)[number];
type Line = [category: Category, name: string, uri: string, remoteId: string];

const columns = [
  { title: 'CATEGORY', most: Number.POSITIVE_INFINITY },
  { title: 'NAME', most: 24 },
  { title: 'URI', most: Number.POSITIVE_INFINITY },
] as const;

/** Tells the console, once, whom this phone has and the server has not. */
export function logContactsTable(pass: Pass): void {
  const { account, book, cards } = pass;
  if (!pass.isFirst('contacts compared')) return;
  const rows = cards
    .filter((card) => card.uri && !pass.isOnServer(card))
    .map((card): Line => [categoryOf(pass, card), card.name || '(no name)', card.uri, card.remote_id || '∅'])
    .sort((one, other) => order(one) - order(other) || (one[2] < other[2] ? -1 : 1));
  const say = (line: string): void => console.log(`[ab] [contact] ${line}`);
  if (rows.length === 0)
    return say(`Addressbook is in sync (${book.contacts.length} contacts and ${book.groups.length} groups)`);
  const counts = categories.flatMap((category) => {
    const count = rows.filter(([one]) => one === category).length;
    return count > 0 ? `${category}=${count}` : [];
  });
  const widths = columns.map(({ most, title }, place) =>
    Math.min(most, Math.max(title.length, ...rows.map((row) => row[place]!.length))),
  );
  const aligned = (cells: readonly string[]): string =>
    cells.map((cell, place) => (place < widths.length ? fit(cell, widths[place]!) : cell)).join('  ');
  say(`[dump] CONTACTS DIFF (${rows.length} = local ${cards.length} − server ${book.contacts.length}) ${account}`);
  say(`[dump]   summary: ${counts.join(' ')}`);
  say(`[dump]   # ${aligned([...columns.map(({ title }) => title), 'REMOTE_ID'])}`);
  rows.forEach((row, place) => say(`[dump] ${String(place + 1).padStart(3)} ${aligned(row)}`));
}

const order = ([category]: Line): number => categories.indexOf(category);

const fit = (text: string, width: number): string =>
  text.length > width ? `${text.slice(0, width - 1)}…` : text.padEnd(width);

function categoryOf({ account, rules }: Pass, card: Contact): Category {
  if (isSameAddress(card.uri, account)) return 'self';
  if (card.deleted || isDeletedContact(card)) return 'deleted';
  if (rules.isConferenceUri(card.uri)) return 'conference';
  if (isIpDomain(card.uri) || isLocalDomain(card.uri)) return 'junk';
  return card.remote_id ? 'orphan-link' : 'local-only';
}
