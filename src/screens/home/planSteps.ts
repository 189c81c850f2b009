import type { MessageCategory } from '../chat/ChatBoxProps';

/** What the home screen keeps for itself, as far as a plan changes it. */
export interface PlannedView {
  chat: boolean;
  targetUri: string;
  searchString: string;
  /** A category, or a tag that the user made. */
  contactsFilter: string | null;
  historyPeriodFilter: 'recent' | null;
  messagesCategoryFilter: MessageCategory | null;
  contactSource: 'nuvra';
  showAbDialpad: boolean;
  gettingSharedAsset: boolean;
  playRecording: boolean;
}

/** Plans only decide; the home screen carries the steps out, one by one. */
export type PlanStep =
  | { op: 'setState'; patch: Partial<PlannedView> }
  | { op: 'handleSearch'; arg: '' }
  /** The home screen's own filter bar. */
  | { op: 'filterHistory'; arg: null }
  /** The root's filter. */
  | { op: 'filterHistoryFunc'; arg: string | null }
  | { op: 'selectContact'; arg: null }
  | { op: 'togglePinned'; uri?: string | null }
  | { op: 'resetContact' }
  | { op: 'scrollMainNavToStart' }
  | { op: 'loadGraveyardContacts' }
  | { op: 'consumePickFlag' };

export const set = (patch: Partial<PlannedView>): PlanStep => ({ op: 'setState', patch });
