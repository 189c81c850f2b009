import { expect, test } from 'vitest';
import { accountMaps, storedForm } from '../accountMaps';
import { isStoredFor } from '../storedKeys';
import { readRefusal, retryDelay } from './registrationRules';

test.each([
  ['503 Service Unavailable', '503 Service Unavailable', '503', false, false],
  ['408 Request Timeout', 'Timeout', '408', false, false],
  ['Gateway lost', 'Gateway lost', null, false, false],
  ['SIP 1603 node: 603 Decline', 'SIP 1603 node: 603 Decline', '603', true, false],
  ['401 Unauthorized', '401 Unauthorized', '401', true, true],
  ['904 Wrong account or password (503)', 'Wrong account or password', '904', true, true],
])('"%s" is told as "%s", code %s, final: %s, for the password: %s', (reason, text, code, isFinal, isWrongPassword) =>
  expect(readRefusal(reason)).toEqual({ text, code, isFinal, isWrongPassword }),
);

test('each failure doubles the wait, up to two minutes, and no two phones wait alike', () => {
  expect([0, 1, 2, 3, 4, 5, 6, 20].map((failures) => retryDelay(failures, 0.5))).toEqual([
    2000, 4000, 8000, 16_000, 32_000, 64_000, 120_000, 120_000,
  ]);
  expect([retryDelay(0, 0), retryDelay(0, 1)]).toEqual([1500, 2500]);
});

test('of two accounts at one server the latest one is offered there, with or without a password', () => {
  const latestFirst = [
    { account: 'new@a', password: '', server: 'a', isActive: false },
    { account: 'old@a', password: 'secret', server: 'a', isActive: false },
    { account: 'homeless', password: 'secret', server: '', isActive: false },
  ];
  expect(accountMaps(latestFirst)).toEqual({
    accounts: { 'new@a': 'a', 'old@a': 'a', homeless: '' },
    serversAccounts: { a: { account: 'new@a', password: '' } },
    accountPasswords: { 'old@a': 'secret', homeless: 'secret' },
  });
});

test.each([
  ['Alice@a', [], 'alice@a'],
  ['alice@a', ['Alice@a'], 'Alice@a'],
  ['Alice@a', ['ALICE@a', 'alice@a'], 'alice@a'],
])('%s among %j is %s', (typed, stored, found) => expect(storedForm(typed, stored)).toBe(found));

test.each([
  ['keyinfo:alice@a.test', true],
  ['keyArchive:alice@a.test:0123', true],
  ['floor.alice@a.test', true],
  ['keyinfo:malice@a.test', false],
  ['floor.x.alice@a.test', false],
  ['floor.alice@a.test.org', false],
  ['configurations', false],
])('"%s" belongs to alice@a.test: %s', (key, isHers) => expect(isStoredFor('alice@a.test')(key)).toBe(isHers));
