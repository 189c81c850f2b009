/*
 * Given a snapshot of the properties before and after a change, this code decides which steps the
 * home screen has to take. Small rules each look at the same input and return their steps, or an
 * empty list if they don't apply; planPropsReconcile joins the lists in the order of the rules.
 * The rules change nothing themselves and don't see each other's steps, so where two set the same
 * key, their order settles it.
 */
import { type PlanStep, set } from './planSteps';

/** The home screen's properties before a change and after it, and what it keeps for itself. */
export interface PropsReconcileInput {
  hasPrevSelectedContact: boolean;
  hasNextSelectedContact: boolean;
  /** Another contact, also when there was none or is none now. */
  selectedContactChanged: boolean;
  prevSelectedContactUri: string | null;
  prevInviteContacts: boolean;
  nextInviteContacts: boolean;
  prevPinned: boolean;
  prevHistoryFilter: string | null;
  nextHistoryFilter: string | null;
  prevGotoDeletedSignal: number;
  nextGotoDeletedSignal: number;
  nextSearchContacts: boolean;
  /** Whether the contact search was open before. */
  stateSearchContacts: boolean;
  nextSearchString: string | null;
  nextMissedCallsLen: number;
  nextBlockedUrisLen: number;
  nextFavoriteUrisLen: number;
  nextHasDeletedContacts: boolean;
  nextGraveyardCount: number;
  /** Somebody is found under the current filter. */
  nextStateFilterTagPresent: boolean;
  stateContactsFilter: string | null;
  /** Whether one can write to the selected contact. */
  nextChatEnabled: boolean;
  navItemsLength: number;
  pickedContactWhileSearching: boolean;
}

type Rule = (input: PropsReconcileInput) => PlanStep[];

/**
 * The steps are built even if the condition is false, so their arguments must not do anything by
 * themselves.
 */
const when = (condition: boolean, ...steps: PlanStep[]): PlanStep[] => (condition ? steps : []);

/** Their tabs are there without a contact that is tagged like them. */
const untaggedFilters = new Set(['calls', 'recent', 'missed', 'autoanswer', 'graveyard', 'all', 'test']);

/**
 * Any difference counts, not just a rise: from 3 to 4 the rule applies once, and with 4 on both
 * sides it is silent.
 */
const movedToDeleted: Rule = ({ prevGotoDeletedSignal, nextGotoDeletedSignal }) =>
  when(nextGotoDeletedSignal !== prevGotoDeletedSignal, set({ contactsFilter: null, chat: false }));

/**
 * When a chat is left, contactChanged leaves the chat key alone, as there is no next contact;
 * closing it depends on this rule.
 */
const contactLeft: Rule = ({ hasPrevSelectedContact, hasNextSelectedContact }) =>
  when(hasPrevSelectedContact && !hasNextSelectedContact, set({ targetUri: '', chat: false }));

const invitingBegins: Rule = ({ prevInviteContacts, nextInviteContacts }) =>
  when(!prevInviteContacts && nextInviteContacts, { op: 'handleSearch', arg: '' }, set({ chat: false }));

/**
 * The scroll belongs to the first contact after none, and the pinned messages to a contact that is
 * left. These exclude each other, since one needs a previous contact and the other its absence.
 */
const contactChanged: Rule = (input) => {
  if (!input.selectedContactChanged) return [];
  const { hasPrevSelectedContact, hasNextSelectedContact, navItemsLength, nextChatEnabled, prevPinned } = input;
  return [
    ...when(hasNextSelectedContact, set({ chat: nextChatEnabled }), set({ playRecording: false })),
    set({ gettingSharedAsset: false }),
    { op: 'resetContact' },
    set({ messagesCategoryFilter: null }),
    ...when(!hasPrevSelectedContact && navItemsLength > 0, { op: 'scrollMainNavToStart' }),
    ...when(hasPrevSelectedContact && prevPinned, { op: 'togglePinned', uri: input.prevSelectedContactUri }),
  ];
};

const historyFilterCleared: Rule = ({ prevHistoryFilter, nextHistoryFilter }) =>
  when(Boolean(prevHistoryFilter) && !nextHistoryFilter, { op: 'filterHistory', arg: null });

/**
 * A filter outside the map yields undefined, which is not 0, so only these three can be cleared
 * here.
 */
const lastOneGone: Rule = ({ nextBlockedUrisLen, nextFavoriteUrisLen, nextMissedCallsLen, stateContactsFilter }) => {
  const left = new Map([
    ['missed', nextMissedCallsLen],
    ['blocked', nextBlockedUrisLen],
    ['favorite', nextFavoriteUrisLen],
  ]);
  return when(left.get(stateContactsFilter ?? '') === 0, set({ contactsFilter: null }));
};

/**
 * The filter "deleted" is judged by its folder and not by tags: with nobody deleted but two in the
 * graveyard, it moves on to "graveyard", and with both empty it is cleared. The loading step comes
 * first, so that the list is asked for before it shows.
 */
const folderOrTagEmptied: Rule = (input) => {
  const { nextGraveyardCount, nextHasDeletedContacts, nextStateFilterTagPresent, stateContactsFilter: filter } = input;
  if (!filter || untaggedFilters.has(filter)) return [];
  if (filter !== 'deleted') return when(!nextStateFilterTagPresent, set({ contactsFilter: null }));
  if (nextHasDeletedContacts) return [];
  return nextGraveyardCount > 0
    ? [{ op: 'loadGraveyardContacts' }, set({ contactsFilter: 'graveyard' })]
    : [set({ contactsFilter: null })];
};

/**
 * An empty or missing text gives no step, so it can't clear the search; searchClosed does that.
 */
const searchTextGiven: Rule = ({ nextSearchString }) =>
  nextSearchString ? [set({ searchString: nextSearchString })] : [];

/** Whoever was found stays selected. */
const searchClosed: Rule = (input) => {
  const { hasNextSelectedContact, pickedContactWhileSearching, selectedContactChanged } = input;
  if (!input.stateSearchContacts || input.nextSearchContacts) return [];
  // Somebody counts as found by the flag, or by becoming selected in this very change. A contact
  // who was selected all along does not.
  const found = pickedContactWhileSearching || (hasNextSelectedContact && selectedContactChanged);
  const closed = { contactSource: 'nuvra', showAbDialpad: false } as const;
  // The flag is consumed in both cases, as one left over would make a later search look
  // successful.
  return found
    ? [{ op: 'consumePickFlag' }, set(closed)]
    : [
        { op: 'consumePickFlag' },
        set({ ...closed, targetUri: '', searchString: '' }),
        { op: 'selectContact', arg: null },
      ];
};

/**
 * The order matters, as all rules read the filter from before the change. If the signal changes
 * under "deleted" while only the graveyard has people, movedToDeleted sets null first and
 * folderOrTagEmptied then wins with "graveyard". searchClosed stands last, so its empty
 * searchString beats a text from searchTextGiven.
 */
const rules = [
  movedToDeleted,
  contactLeft,
  invitingBegins,
  contactChanged,
  historyFilterCleared,
  lastOneGone,
  folderOrTagEmptied,
  searchTextGiven,
  searchClosed,
];

/** How the home screen's view follows a change of its properties. Later steps win over earlier ones. */
export const planPropsReconcile = (input: PropsReconcileInput): PlanStep[] => rules.flatMap((rule) => rule(input));
