import { expect, test } from 'vitest';
import { pstnObstacle } from './pstnGate';

const account = { caller_id: '+31612345678', balance: 5, currency: 'EUR', prepaid: true, enabled: true, today: null };

test.each([
  [{}, null],
  [{ enabled: false }, 'pstn-disabled'],
  [{ caller_id: ' ' }, 'no-caller-id'],
  [{ caller_id: '+19999999999' }, 'no-caller-id'],
  [{ balance: 0 }, 'no-credit'],
  [{ balance: null }, 'no-credit'],
  [{ balance: 0, prepaid: false }, null],
])('with %j, telephone numbers meet the obstacle %s', (change, obstacle) => {
  expect(pstnObstacle({ ...account, ...change })).toBe(obstacle);
});
