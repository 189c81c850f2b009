import { expect, test } from 'vitest';
import { driftReport } from './unreadDrift';

test('only different totals of unread messages are reported', () => {
  expect(driftReport({ 'bob@alpha.test': 2 }, { 'carol@alpha.test': 2 })).toEqual([]);
  expect(driftReport({ 'bob@alpha.test': 2 }, { 'bob@alpha.test': 3 })).toEqual([
    '[badge] foreground DRIFT',
    '[badge]   JS messages        total=  2 perContact={"bob@alpha.test":2}',
    '[badge]   native messages    total=  3 perContact={"bob@alpha.test":3}',
  ]);
});
