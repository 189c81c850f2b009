import type { TransferFilter } from './transferFilter';

const DAY_MS = 24 * 60 * 60 * 1000;

export const periods = [
  { value: 1, label: '1 day' },
  { value: 7, label: '1 week' },
  { value: 30, label: '1 month' },
  { value: 90, label: '3 months' },
  { value: 365, label: '1 year' },
] as const;

/** What the user picks in a dialog about the messages of a conversation. */
export interface PickedMessages {
  incoming: boolean;
  outgoing: boolean;
  age: 'any' | 'before' | 'after';
  days: number;
}

export const allMessages: PickedMessages = { incoming: true, outgoing: true, age: 'any', days: 30 };

export function filterFor({ age, days, incoming, outgoing }: PickedMessages, now: number): TransferFilter {
  if (age === 'any') return { incoming, outgoing };
  return { incoming, outgoing, period: new Date(now - days * DAY_MS), periodType: age };
}
