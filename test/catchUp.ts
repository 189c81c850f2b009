import type { JournalEntry } from '../src/nuvrartc/types';
import { OWN } from './offlineAccount';
import { type Given, libraryMessage, type Receiver } from './receiver';

export const BOB = 'bob@alpha.test';
export const MALLORY = 'mallory@alpha.test';
export const start = Date.UTC(2026, 0, 1);

/** The entries are a second apart, unless they say when they were written. */
export function journal(...given: [content: string, more?: Given][]): JournalEntry[] {
  return given.map(([content, more = {}], index) => {
    const time = start + index * 1000;
    const isOwn = more.sender === OWN;
    const message = libraryMessage(content, {
      id: `e${index}`,
      at: time,
      ...(isOwn && { state: 'accepted' }),
      ...more,
    });
    const { id, contentType, dispositionNotification, metadata, metadataString, receiver, sender, state, timestamp } =
      message;
    const told = { contentType, dispositionNotification, metadata, metadataString, receiver, sender, state, timestamp };
    return { id, content: message.content, ...told, time: new Date(time).toISOString() };
  });
}

/** What the user did to a conversation on another device, or who else claims so. */
export const operation = (name: string, about: object, sender = OWN): [string, Given] => [
  JSON.stringify(about),
  { contentType: `application/nuvra-${name}`, sender },
];

/** One sync that brings these entries. */
export async function catchUp({ nuvra }: Receiver, entries: JournalEntry[]): Promise<void> {
  nuvra._beginSync(false);
  await nuvra.syncConversations({ entries, more: false });
}

/** The same in two pages. `meanwhile` happens once the first is here. */
export async function catchUpInPages(
  { nuvra }: Receiver,
  [first, last]: [JournalEntry[], JournalEntry[]],
  meanwhile: () => unknown = () => undefined,
): Promise<void> {
  nuvra._beginSync(false);
  void nuvra.syncConversations({ entries: first, more: true });
  await meanwhile();
  await nuvra.syncConversations({ entries: last, more: false });
}

export const stored = ({ values }: Receiver): Promise<unknown[]> =>
  values('select content from messages where ifnull(deleted, 0) = 0 order by unix_timestamp, msg_id');

/** What the list of contacts shows of somebody. */
export const contact = ({ nuvra }: Receiver, address: string): object | undefined => {
  const { lastMessage, name, unread } = nuvra.lookupContact(address) ?? {};
  return name === undefined ? undefined : { lastMessage, name, unread };
};
