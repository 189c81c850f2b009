import { expect, test } from 'vitest';
import { decideOnKeys, type KeyDecision } from './keyDecision';
import type { EscrowState } from './KeyStore';

type Row = [own: string | null, published: string | null, escrow: EscrowState, isNewAccount: boolean, KeyDecision];

test.each<Row>([
  ['A', null, 'present', false, 'publish'],
  ['A', null, 'unknown', false, 'publish'],
  ['A', '\r\nA\r\n', 'absent', false, 'in step'],
  ['A', 'B', 'present', false, 'different'],
  ['A', 'B', 'unknown', true, 'different'],

  [null, null, 'unknown', false, 'wait'],
  [null, 'B', 'unknown', false, 'wait'],
  [null, null, 'unknown', true, 'generate'],
  [null, 'B', 'unknown', true, 'wait'],

  [null, null, 'present', false, 'restore'],
  [null, 'B', 'present', true, 'restore'],
  [null, 'B', 'absent', false, 'ask'],
  [null, 'B', 'invalid', false, 'ask'],
  [null, 'B', 'unsupported', true, 'ask'],
  [null, null, 'absent', false, 'generate'],
  [null, null, 'invalid', false, 'generate'],
  [null, null, 'unsupported', true, 'generate'],
])('own key %j, published %j, escrow %s, new account %s: %s', (own, published, escrow, isNewAccount, decision) => {
  expect(decideOnKeys({ own, published, escrow, isNewAccount })).toBe(decision);
});
