import type { MessageCategory } from '../chat/ChatBoxProps';
import { type PlanStep, type PlannedView, set } from './planSteps';

export interface FilterHistoryContext
  extends Pick<PlannedView, 'contactsFilter' | 'historyPeriodFilter' | 'messagesCategoryFilter'> {
  /** A chat is open: the filters are for its messages. */
  hasSelectedContact: boolean;
  pinned: boolean;
  hasDeletedContacts: boolean;
  hasGraveyardContacts: boolean;
}

/** What a tap on an item of the filter bar does. A second tap takes the first one back. */
export function planFilterHistory(tapped: string | null, context: FilterHistoryContext): PlanStep[] {
  return context.hasSelectedContact
    ? planForMessages(tapped as MessageCategory | 'pinned' | null, context)
    : planForContacts(tapped === 'all' ? null : tapped, context);
}

function planForMessages(
  tapped: MessageCategory | 'pinned' | null,
  { messagesCategoryFilter, pinned }: FilterHistoryContext,
): PlanStep[] {
  if (tapped === 'pinned') return [{ op: 'togglePinned' }];
  const category = set({ messagesCategoryFilter: tapped === messagesCategoryFilter ? null : tapped });
  return !tapped && pinned ? [{ op: 'togglePinned' }, category] : [category];
}

function planForContacts(tapped: string | null, context: FilterHistoryContext): PlanStep[] {
  const isTurnedOff = tapped === context.contactsFilter || tapped === context.historyPeriodFilter;
  return [
    // Else the next press of the back button would go into ending a filter that is off already.
    { op: 'filterHistoryFunc', arg: isTurnedOff ? null : tapped },
    ...contactFilterSteps(tapped, context),
    { op: 'handleSearch', arg: '' },
  ];
}

function contactFilterSteps(tapped: string | null, context: FilterHistoryContext): PlanStep[] {
  const { contactsFilter, hasDeletedContacts, hasGraveyardContacts, historyPeriodFilter } = context;
  if (!tapped) return [set({ historyPeriodFilter: null, contactsFilter: null })];
  if (tapped === 'recent') return [set({ historyPeriodFilter: historyPeriodFilter === 'recent' ? null : 'recent' })];
  if (tapped === contactsFilter) return [set({ contactsFilter: null })];
  const onlyBuried = tapped === 'deleted' && !hasDeletedContacts && hasGraveyardContacts;
  const filter = onlyBuried ? 'graveyard' : tapped;
  const shown = set({ contactsFilter: filter });
  return filter === 'graveyard' ? [{ op: 'loadGraveyardContacts' }, shown] : [shown];
}
