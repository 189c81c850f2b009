import { expect, test } from 'vitest';
import { IMPORT_TIMESTAMP } from '../../contacts/importTimestamp';
import { activityTime } from './activityTime';
import { type CardView, cardTexts } from './cardTexts';
import type { Listed } from './contactListRules';

const view: CardView = {
  searchMode: false,
  forceUriSubtitle: false,
  defaultDomain: 'alpha.test',
  defaultConferenceDomain: 'rooms.test',
};
const search = { searchMode: true };

test.each<[Partial<Listed>, Partial<CardView>, string]>([
  [
    { uri: 'john.smith_jr@alpha.test', name: 'john.smith_jr@alpha.test' },
    {},
    'John Smith Jr / john.smith_jr@alpha.test',
  ],
  [{ uri: 'ana@alpha.test', name: ' Ana ', lastMessage: 'See you' }, {}, 'Ana / See you'],
  [{ uri: 'ana@alpha.test', name: 'Ana', lastMessage: 'See you' }, search, 'Ana / ana@alpha.test'],
  [{ uri: '+31201234567@alpha.test', name: '' }, {}, '+31201234567 / +31201234567'],
  [{ uri: '+31201234567@alpha.test' }, { forceUriSubtitle: true }, '+31201234567 / +31201234567@alpha.test'],
  [{ uri: '112@alpha.test', name: 'Help', tags: ['tel'] }, search, 'Help / 112'],
  [{ uri: 'x@guest.alpha.test', name: 'Somebody' }, {}, 'Anonymous caller / x@guest.alpha.test'],
  [{ uri: '0815@rooms.test', lastCallMedia: ['audio', 'video'] }, {}, 'Room 0815 / Video conference'],
  [{ uri: 'tea@conference.beta.test', name: 'Tea', lastCallMedia: ['chat'] }, {}, 'Tea / Conference'],
  [{ uri: 'zoe@alpha.test', tags: ['synthetic'] }, search, 'Zoe / zoe'],
  [{ uri: 'zoe@beta.test', tags: ['synthetic'] }, search, 'Zoe / zoe@beta.test'],
])('%o is shown with %o as "%s"', (contact, change, shown) => {
  const listed = { id: '1', uri: '', name: '', tags: [], ...contact };
  const { subtitle, title } = cardTexts(listed, { ...view, ...change });
  expect(`${title} / ${subtitle}`).toBe(shown);
});

test.each([
  [new Date(2024, 4, 20, 9, 5), '09:05'],
  [new Date(2024, 4, 19, 23, 59), 'May 19'],
  [new Date(2023, 5, 3), 'Jun 3'],
  [new Date(2023, 3, 3), 'Apr 3 23'],
  [IMPORT_TIMESTAMP, ''],
])('an activity at %s shows as %s', (time, text) => expect(activityTime(time, new Date(2024, 4, 20, 12))).toBe(text));
