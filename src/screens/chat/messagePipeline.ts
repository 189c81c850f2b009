import type { ChatMessage } from '../../foundation/chatMessage';
import { isText, LOCATION } from '../../foundation/contentTypes';
import { fileKind } from '../../foundation/fileKinds';
import { containsUrl } from '../../foundation/html';
import type { MessageCategory, OrderBy, SortOrder } from './ChatBoxProps';
import { rangeOf } from './datePills';
import { plainText } from './plainText';

export interface Wanted {
  category: MessageCategory | null;
  orderBy: OrderBy;
  sortOrder: SortOrder;
  searchString: string;
  /** The id of a year, a month or a day. */
  period: string | null;
  pinned: boolean;
}

/** The same filters are the same object as long as somebody remembers it. */
export const wantedBy = (
  category: MessageCategory | null,
  orderBy: OrderBy,
  sortOrder: SortOrder,
  searchString: string,
  period: string | null,
  pinned: boolean,
): Wanted => ({ category, orderBy, sortOrder, searchString, period, pinned });

type Test = (message: ChatMessage) => boolean;

/** What the user's filters, search and order make of the loaded messages, which come newest first. */
export function wantedMessages(
  messages: readonly ChatMessage[],
  captions: ReadonlyMap<string, string>,
  wanted: Wanted,
): readonly ChatMessage[] {
  const tests = testsFor(wanted, captions);
  const found = tests.length > 0 ? messages.filter((message) => tests.every((test) => test(message))) : messages;
  const direction = wanted.sortOrder === 'asc' ? 1 : -1;
  if (listsFiles(wanted)) return found.toSorted((a, b) => direction * (sizeOf(a) - sizeOf(b)));
  return direction === 1 ? found.toSorted(byAge) : found;
}

/** Ordered by size, the list shows nothing else. */
const listsFiles = ({ category, orderBy }: Wanted): boolean => orderBy === 'size' && category !== 'location';

const sizeOf = ({ metadata }: ChatMessage): number => metadata.filesize ?? 0;

/** Of the same moment, the lesser id comes first. */
const byAge = (a: ChatMessage, b: ChatMessage): number =>
  a.createdAt.getTime() - b.createdAt.getTime() || (a._id < b._id ? -1 : 1);

function testsFor(wanted: Wanted, captions: ReadonlyMap<string, string>): Test[] {
  const { category, period, pinned, searchString } = wanted;
  const tests: Test[] = [];
  if (listsFiles(wanted)) tests.push(({ metadata }) => Boolean(metadata.filename));
  // Also for what has come, or has changed, since the others were loaded.
  if (category) tests.push(isIn(category));
  if (pinned) tests.push((message) => message.pinned === true);
  if (period) tests.push(isWithin(period));
  if (isSearch(searchString)) tests.push(speaksOf(searchString.toLowerCase(), captions));
  return tests;
}

function isIn(category: MessageCategory): Test {
  if (category === 'location') return ({ contentType }) => contentType === LOCATION;
  if (category === 'text') return ({ contentType }) => isText(contentType);
  if (category === 'links') return ({ contentType, html, text }) => isText(contentType) && containsUrl(text, html);
  return ({ metadata: { filename, filetype } }) => Boolean(filename) && fileKind(filename, filetype) === category;
}

/** One letter is in almost every message. */
const isSearch = (text: string): boolean => text.length > 1;

function isWithin(period: string): Test {
  const { dateFrom, dateTo } = rangeOf(period);
  return ({ createdAt }) => {
    const time = createdAt.getTime() / 1000;
    return time >= dateFrom && time < dateTo + 1;
  };
}

const speaksOf =
  (words: string, captions: ReadonlyMap<string, string>): Test =>
  (message) =>
    [plainText(message), captions.get(message._id)].some((said) => said?.toLowerCase().includes(words));
