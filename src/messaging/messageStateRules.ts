/*
 * Translates a reported state into columns of the message's row and flags of its bubble, and ranks
 * the states so that an update can leave rows alone that are further on.
 */
import type { ChatMessage } from '../foundation/chatMessage';
import type { MessageState } from '../nuvrartc/types';

export type ShownState = MessageState | 'pinned' | 'unpinned';

interface StateColumns {
  pending: 0;
  /**
   * A column left out is not written: "accepted" keeps whatever sent and received hold.
   */
  sent?: 1;
  received?: 0 | 1;
}

const refused: StateColumns = { received: 0, sent: 1, pending: 0 };
const columns: Partial<Record<MessageState, StateColumns>> = {
  accepted: { pending: 0 },
  delivered: { pending: 0, sent: 1 },
  displayed: { received: 1, sent: 1, pending: 0 },
  failed: refused,
  error: refused,
  forbidden: refused,
};

/** Null for a state that no row can be in. */
export const messageStateColumns = (state: MessageState): StateColumns | null => columns[state] ?? null;

/** What a late report must not undo. */
export function messageStateLaterStates(state: MessageState): MessageState[] {
  // After "delivered", a late "accepted" or "failed" changes nothing, since both get the two later
  // states; "displayed" is never held back.
  if (state === 'displayed') return [];
  return state === 'delivered' ? ['displayed'] : ['delivered', 'displayed'];
}

/**
 * Compares identity, so a failure state must use the shared object itself, not an equal copy.
 */
export const isFailure = (state: MessageState): boolean => columns[state] === refused;

/** How a bubble of the open chat changes. */
export const shownFlags: Partial<Record<ShownState, Partial<ChatMessage>>> = {
  accepted: { pending: false, failed: false },
  delivered: { sent: true, pending: false, failed: false },
  displayed: { received: true, sent: true, pending: false, failed: false },
  failed: { received: false, sent: false, pending: false, failed: true },
  error: { pending: false, failed: true },
  forbidden: { pending: false, failed: true },
  pinned: { pinned: true },
  unpinned: { pinned: false },
};
