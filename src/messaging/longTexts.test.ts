/*
 * Feeds reports on the two parts of one text to wholeReport and compares what each says about the
 * whole, null where it says nothing yet or any more.
 */
import { expect, test } from 'vitest';
import type { MessageState } from '../nuvrartc/types';
import { followParts, type LongText, wholeReport } from './longTexts';

test.each<[string, [string, MessageState][], (MessageState | null)[]]>([
  [
    'it is accepted with its last part',
    [
      ['a', 'accepted'],
      ['b', 'accepted'],
    ],
    [null, 'accepted'],
  ],
  [
    'a part that was delivered already does not end the waiting for another',
    [
      ['a', 'delivered'],
      ['b', 'accepted'],
    ],
    [null, 'delivered'],
  ],
  [
    'later any part speaks for it',
    [
      ['a', 'accepted'],
      ['b', 'accepted'],
      ['b', 'delivered'],
      ['a', 'displayed'],
    ],
    [null, 'accepted', 'delivered', 'displayed'],
  ],
  [
    'it fails with any part, and the others change nothing any more',
    [
      ['a', 'accepted'],
      ['b', 'failed'],
      ['a', 'delivered'],
    ],
    [null, 'failed', null],
  ],
])('of a long text: %s', (_what, reports, expected) => {
  const texts = new Map<string, LongText>();
  // Both ids lead to one shared record, which is why a report on b can yield the state that a
  // reached before.
  followParts(texts, 'a', [
    { id: 'a', body: '' },
    { id: 'b', body: '' },
  ]);
  // The reports run in order, since each one changes the record that the next one meets.
  expect(reports.map(([id, state]) => wholeReport(texts, id, state)?.state ?? null)).toEqual(expected);
});
