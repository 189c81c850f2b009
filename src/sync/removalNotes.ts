import { jsonStore } from '../foundation/jsonStore';
import { timestampedLog } from '../foundation/log';
import { Turns } from '../foundation/turns';

/** Milliseconds since 1970, by message id or address. */
export type RemovalTimes = ReadonlyMap<string, number>;

/** Each change writes all of them. Nobody tells any more of what was removed before so many others. */
const MOST_NOTES = 10_000;

/**
 * What was removed, and when, for each account. It outlives the app, because the server's journal brings everything once
 * more with the next sync. A later time replaces an earlier one.
 */
export class RemovalNotes {
  /** One change after another, or two at the same time would lose one. */
  private readonly turns = new Turns();

  constructor(private readonly keyFor: (account: string) => string) {}

  load(account: string): Promise<RemovalTimes> {
    return this.turns.take(account, () => this.read(account));
  }

  note(account: string, names: readonly string[], time = Date.now()): Promise<void> {
    return this.change(account, (times) => {
      for (const name of names) times.set(name, Math.max(time, times.get(name) ?? 0));
    });
  }

  /** Forgets what was noted before `time`. */
  dropBefore(account: string, time: number): Promise<void> {
    return this.change(account, (times) => {
      for (const [name, noted] of times) if (noted < time) times.delete(name);
    });
  }

  private change(account: string, change: (times: Map<string, number>) => void): Promise<void> {
    return this.turns.take(account, async () => {
      const times = await this.read(account);
      change(times);
      const notes = [...times];
      if (notes.length > MOST_NOTES) notes.sort(([, one], [, other]) => other - one).splice(MOST_NOTES);
      await jsonStore.set(this.keyFor(account), notes);
    });
  }

  private async read(account: string): Promise<Map<string, number>> {
    try {
      return new Map(await jsonStore.get<[string, number][]>(this.keyFor(account)));
    } catch (error) {
      timestampedLog('[journal] removal notes are unreadable:', error);
      return new Map();
    }
  }
}

/** Conversations deleted on this phone, by address in lower case: whatever is not newer stays away. */
export const deletedConversations = new RemovalNotes((account) => `deletedHere.${account}:conversations`);
/** The last removal of each conversation on any device, by address in lower case: an earlier one is old news. */
export const removedConversations = new RemovalNotes((account) => `conversationRemoved.${account}`);
