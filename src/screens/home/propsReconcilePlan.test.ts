/*
 * Each case starts from a view at rest, changes only the facts it is about, and checks the plan
 * that planPropsReconcile returns. The plan helper gives the steps themselves, where their kind or
 * order counts, while viewAfter folds their patches into the state they would leave. No step is
 * carried out, so the cases prove what is decided and not what the home screen then does.
 */
import { expect, test } from 'vitest';
import type { PlannedView, PlanStep } from './planSteps';
import { type PropsReconcileInput, planPropsReconcile } from './propsReconcilePlan';

/** Nothing has changed, on the contact list. */
const still: PropsReconcileInput = {
  hasPrevSelectedContact: false,
  hasNextSelectedContact: false,
  selectedContactChanged: false,
  prevSelectedContactUri: null,
  prevInviteContacts: false,
  nextInviteContacts: false,
  prevPinned: false,
  prevHistoryFilter: null,
  nextHistoryFilter: null,
  prevGotoDeletedSignal: 3,
  nextGotoDeletedSignal: 3,
  nextSearchContacts: false,
  stateSearchContacts: false,
  nextSearchString: null,
  nextMissedCallsLen: 0,
  nextBlockedUrisLen: 0,
  nextFavoriteUrisLen: 0,
  nextHasDeletedContacts: false,
  nextGraveyardCount: 0,
  nextStateFilterTagPresent: false,
  stateContactsFilter: null,
  nextChatEnabled: false,
  navItemsLength: 6,
  pickedContactWhileSearching: false,
};
const plan = (change: Partial<PropsReconcileInput>): PlanStep[] => planPropsReconcile({ ...still, ...change });
/**
 * Patches are merged in the order of the plan, so a later one overrides an earlier one. Other
 * steps add nothing, and a key that no patch names is undefined.
 */
const viewAfter = (change: Partial<PropsReconcileInput>): Partial<PlannedView> =>
  Object.assign({}, ...plan(change).map((step) => (step.op === 'setState' ? step.patch : {})));

test('a change of anything else leaves the view as it is', () => {
  expect(plan({})).toEqual([]);
});

test('the first contact that is chosen opens as a chat, with every filter at its beginning', () => {
  const chosen = { hasNextSelectedContact: true, selectedContactChanged: true, nextChatEnabled: true };
  // The order is pinned down too: chat, playRecording and gettingSharedAsset are set before
  // resetContact, and messagesCategoryFilter after it.
  expect(plan(chosen).map(({ op }) => op)).toEqual([
    'setState',
    'setState',
    'setState',
    'resetContact',
    'setState',
    'scrollMainNavToStart',
  ]);
  expect(viewAfter(chosen)).toEqual({
    chat: true,
    playRecording: false,
    gettingSharedAsset: false,
    messagesCategoryFilter: null,
  });
  expect(viewAfter({ ...chosen, nextChatEnabled: false })).toMatchObject({ chat: false });
});

test('another contact does not open with the pinned messages of the one before', () => {
  const steps = plan({
    hasPrevSelectedContact: true,
    hasNextSelectedContact: true,
    selectedContactChanged: true,
    prevSelectedContactUri: 'alice@home.test',
    prevPinned: true,
  });
  // The address is that of the contact before, because the selection has already moved on when the
  // plan is made.
  expect(steps.at(-1)).toEqual({ op: 'togglePinned', uri: 'alice@home.test' });
  expect(steps).not.toContainEqual({ op: 'scrollMainNavToStart' });
});

test('leaving a chat empties the address field', () => {
  expect(viewAfter({ hasPrevSelectedContact: true, selectedContactChanged: true })).toMatchObject({
    targetUri: '',
    chat: false,
  });
});

// The last column is the contactsFilter afterwards: null means it was cleared, undefined that no
// step touched it. "blocked" and "favorite" are cleared although somebody is found under them,
// since their own counts are zero in the resting view.
test.each<[string, Partial<PropsReconcileInput>, string | null | undefined]>([
  ['missed', { nextMissedCallsLen: 0 }, null],
  ['missed', { nextMissedCallsLen: 1 }, undefined],
  ['blocked', { nextStateFilterTagPresent: true }, null],
  ['favorite', { nextStateFilterTagPresent: true }, null],
  ['deleted', { nextHasDeletedContacts: true }, undefined],
  ['deleted', {}, null],
  ['deleted', { nextGraveyardCount: 2 }, 'graveyard'],
  ['family', {}, null],
  ['family', { nextStateFilterTagPresent: true }, undefined],
  ['messages', {}, null],
  ['calls', {}, undefined],
  ['test', {}, undefined],
  ['graveyard', {}, undefined],
])('the filter "%s" with %o becomes %s', (stateContactsFilter, facts, filter) => {
  expect(viewAfter({ stateContactsFilter, ...facts }).contactsFilter).toBe(filter);
});

test('the graveyard is loaded before it shows', () => {
  expect(plan({ stateContactsFilter: 'deleted', nextGraveyardCount: 2 }).map(({ op }) => op)).toEqual([
    'loadGraveyardContacts',
    'setState',
  ]);
});

test('contacts that went to the Deleted folder are followed by the whole list', () => {
  // "calls" needs no tagged contact, so it would have stayed; the changed signal alone clears it
  // here.
  expect(viewAfter({ nextGotoDeletedSignal: 4, stateContactsFilter: 'calls' })).toEqual({
    contactsFilter: null,
    chat: false,
  });
});

test('a search that is closed leaves no trace, but whoever was found stays', () => {
  const closed = { stateSearchContacts: true, nextSearchContacts: false };
  const forgotten = { targetUri: '', searchString: '' };
  // Without a picked or newly selected contact, the selection is cleared along with the text.
  expect(plan(closed)).toContainEqual({ op: 'selectContact', arg: null });
  expect(viewAfter(closed)).toEqual({ contactSource: 'nuvra', showAbDialpad: false, ...forgotten });

  // The flag alone is enough to count as found: no selectContact step follows, and the texts stay
  // untouched.
  const found = { ...closed, pickedContactWhileSearching: true };
  expect(plan(found)).toEqual([
    { op: 'consumePickFlag' },
    { op: 'setState', patch: { contactSource: 'nuvra', showAbDialpad: false } },
  ]);
  // Here the pick flag is not set; a contact that becomes selected in the same change counts as
  // found as well.
  const opened = { ...closed, hasNextSelectedContact: true, selectedContactChanged: true, nextChatEnabled: true };
  expect(plan(opened)).not.toContainEqual({ op: 'selectContact', arg: null });
});

test('picking people for a call begins with an empty search', () => {
  // The whole plan is compared, so the search has to be emptied before the chat closes.
  expect(plan({ nextInviteContacts: true })).toEqual([
    { op: 'handleSearch', arg: '' },
    { op: 'setState', patch: { chat: false } },
  ]);
});

test("the root's filter takes the home screen's along when it is cleared", () => {
  // Only the change from a filter to none counts: without a filter before, the same input gives an
  // empty plan.
  expect(plan({ prevHistoryFilter: 'missed' })).toEqual([{ op: 'filterHistory', arg: null }]);
});
