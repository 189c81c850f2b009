import { describe, expect, test } from 'vitest';
import { type FilterHistoryContext, planFilterHistory } from './filterHistoryPlan';

const contacts: FilterHistoryContext = {
  hasSelectedContact: false,
  pinned: false,
  messagesCategoryFilter: null,
  historyPeriodFilter: null,
  contactsFilter: null,
  hasDeletedContacts: false,
  hasGraveyardContacts: false,
};

describe('above the contact list', () => {
  test.each<[string, Partial<FilterHistoryContext>, object]>([
    ['favorite', {}, { contactsFilter: 'favorite' }],
    ['favorite', { contactsFilter: 'favorite' }, { contactsFilter: null }],
    ['favorite', { contactsFilter: 'missed' }, { contactsFilter: 'favorite' }],
    ['recent', { contactsFilter: 'missed' }, { historyPeriodFilter: 'recent' }],
    ['recent', { historyPeriodFilter: 'recent' }, { historyPeriodFilter: null }],
    ['all', { contactsFilter: 'missed' }, { historyPeriodFilter: null, contactsFilter: null }],
    ['deleted', { hasDeletedContacts: true, hasGraveyardContacts: true }, { contactsFilter: 'deleted' }],
    ['deleted', { hasGraveyardContacts: true }, { contactsFilter: 'graveyard' }],
    ['deleted', {}, { contactsFilter: 'deleted' }],
  ])('"%s" with %o', (tapped, context, patch) => {
    const steps = planFilterHistory(tapped, { ...contacts, ...context });
    expect(steps).toContainEqual({ op: 'setState', patch });
    const isOff = tapped === 'all' || tapped === context.contactsFilter || tapped === context.historyPeriodFilter;
    expect(steps[0]).toEqual({ op: 'filterHistoryFunc', arg: isOff ? null : tapped });
    expect(steps.at(-1)).toEqual({ op: 'handleSearch', arg: '' });
  });

  test('the buried contacts are loaded before they show', () => {
    const steps = planFilterHistory('graveyard', contacts).map(({ op }) => op);
    expect(steps).toEqual(['filterHistoryFunc', 'loadGraveyardContacts', 'setState', 'handleSearch']);
  });
});

describe('above a chat', () => {
  const chat = { ...contacts, hasSelectedContact: true, contactsFilter: 'missed' };

  test('a second tap on a category shows all messages again', () => {
    expect(planFilterHistory('image', chat)).toEqual([{ op: 'setState', patch: { messagesCategoryFilter: 'image' } }]);
    expect(planFilterHistory('image', { ...chat, messagesCategoryFilter: 'image' })).toEqual([
      { op: 'setState', patch: { messagesCategoryFilter: null } },
    ]);
  });

  test('"pinned" is a view of its own, which ends with the filters', () => {
    expect(planFilterHistory('pinned', chat)).toEqual([{ op: 'togglePinned' }]);
    expect(planFilterHistory(null, { ...chat, pinned: true })).toEqual([
      { op: 'togglePinned' },
      { op: 'setState', patch: { messagesCategoryFilter: null } },
    ]);
  });
});
