import { expect, test } from 'vitest';
import { pendingKeys, withServerAccount } from './pendingSettings';

const waiting = (key: string, value: string): Record<string, Record<string, unknown>> => ({
  pendingServerSettings: { [key]: { value, queuedAt: 1, lastError: 'offline' } },
});
const pstn = (caller_id: string | null): object => ({
  pstn: { caller_id, balance: 2.5, currency: null, prepaid: true, enabled: true, today: null },
});

test.each([
  ['email', ' a@example.org ', { email: 'a@example.org' }, 'done'],
  ['email', '', {}, 'done'],
  ['email', 'a@example.org', { email: 'old@example.org' }, 'waits'],
  ['caller_id', '+31201234567', pstn('0031201234567'), 'done'],
  ['caller_id', '+31201234567', pstn('+31201234567'), 'done'],
  ['caller_id', '+31201234567', pstn(null), 'waits'],
])('a pending %s "%s" while the server says %o: %s', (key, value, info, outcome) => {
  const settings = withServerAccount(waiting(key, value), info, { replacePlus: '00' }, 7);
  expect(pendingKeys(settings)).toEqual(outcome === 'done' ? [] : [key]);
});

test('values that the server lacks leave no key behind', () => {
  const settings = withServerAccount({ serverPstnSettings: { caller_id: '1', currency: 'EUR' } }, pstn(null), {}, 7);
  expect(settings['serverPstnSettings']).toEqual({ balance: 2.5, prepaid: true, enabled: true, timestamp: 7 });
});
