import { type ChatMessage, isPendingInlineImage } from '../../foundation/chatMessage';

/** Longer pauses separate pictures. */
const PAUSE_MS = 300_000;

/** Pictures sent in a burst: each one's first, and the first one's whole burst, oldest first. */
export interface Bursts {
  imageGroups: ReadonlyMap<string, readonly string[]>;
  groupOfImage: ReadonlyMap<string, string>;
}

export const noBursts: Bursts = { imageGroups: new Map(), groupOfImage: new Map() };

/** Also one that is still on its way: its place in the burst is kept. */
const isPicture = (message: ChatMessage): boolean => !!message.image || isPendingInlineImage(message);

/**
 * Whatever stands between two pictures separates them, though it isn't listed itself: a search finds only some messages.
 * Only those `listed` are members.
 */
export function pictureBursts(
  messages: readonly ChatMessage[],
  captions: ReadonlyMap<string, string>,
  listed: ReadonlyMap<string, unknown>,
): Bursts {
  const bursts: string[][] = [];
  const seen = new Set<string>();
  let last: ChatMessage | null = null;
  for (const message of messages.toSorted((a, b) => a.createdAt.getTime() - b.createdAt.getTime())) {
    if (seen.has(message._id)) continue;
    seen.add(message._id);
    if (!isPicture(message)) {
      last = null;
      continue;
    }
    if (!last || captions.get(message._id) || !follows(message, last)) bursts.push([]);
    if (listed.has(message._id)) bursts.at(-1)!.push(message._id);
    last = message;
  }
  const whole = bursts.filter(({ length }) => length > 1);
  return {
    imageGroups: new Map(whole.map((ids) => [ids[0]!, ids])),
    groupOfImage: new Map(whole.flatMap((ids) => ids.map((id) => [id, ids[0]!] as const))),
  };
}

function follows(message: ChatMessage, last: ChatMessage): boolean {
  const pause = message.createdAt.getTime() - last.createdAt.getTime();
  return pause <= PAUSE_MS && message.direction === last.direction && message.user._id === last.user._id;
}

/** How many columns a burst's grid begins with, and those that its button leads through. */
const columnsOf = (count: number): { first: number; all: readonly number[] } =>
  count < 5 ? { first: 2, all: [1, 2] } : { first: 3, all: [1, 2, 3] };

export const firstColumns = (count: number): number => columnsOf(count).first;

export function nextColumns(count: number, now = firstColumns(count)): number {
  const { all } = columnsOf(count);
  return all[(all.indexOf(now) + 1) % all.length]!;
}
