import type { Contact } from '../contacts/contact';

export type Counts = Record<string, number>;

const total = (counts: Counts): number => Object.values(counts).reduce((sum, count) => sum + count, 0);

export const unreadByAddress = (contacts: readonly Contact[]): Counts =>
  Object.fromEntries(contacts.filter(({ unread }) => unread.length > 0).map(({ unread, uri }) => [uri, unread.length]));

const driftLine = (label: string, counts: Counts): string =>
  `[badge]   ${label.padEnd(18)} total=${String(total(counts)).padStart(3)} perContact=${JSON.stringify(counts)}`;

/** What the log should say when the app and the phone count different totals of unread messages. */
export const driftReport = (app: Counts, native: Counts): string[] =>
  total(app) === total(native)
    ? []
    : ['[badge] foreground DRIFT', driftLine('JS messages', app), driftLine('native messages', native)];
