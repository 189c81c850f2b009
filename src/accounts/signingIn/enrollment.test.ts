import { expect, test } from 'vitest';
import { enrollmentFields, isRecoveryEmail, whatIsMissing } from './enrollment';

test('a user name keeps only what an address may hold', () => {
  expect(enrollmentFields.username(' Bob.Smith! _|-é9')).toBe('bob.smith_|-9');
});

test.each([
  ['bob@mail.test', true],
  ['b_o-b.s@mail-1.example.te', true],
  ['bob@mail', false],
  ['bob@mail.t', false],
  ['bob@mail.test.', false],
  ['bob@mail..test', false],
  ['.bob@mail.test', false],
  ['bob@mail@test.test', false],
  ['böb@mail.test', false],
  [`${'a.'.repeat(20_000)}@`, false],
])('%.30s is an e-mail address: %s', (email, isValid) => {
  expect(isRecoveryEmail(email)).toBe(isValid);
});

test.each([
  [{ username: 'bob' }, 'Enter username (min 4 letters)'],
  [{ email: 'bob' }, 'Enter valid email address'],
  [{ password: '', password2: '' }, 'Enter password'],
  [{ password2: 'other' }, 'Passwords do not match'],
  [{}, null],
])('with %o the form says "%s"', (change, text) => {
  const complete = { username: 'bobby', email: 'bob@mail.test', password: 'Secret1x', password2: 'Secret1x' };
  expect(whatIsMissing({ ...complete, ...change })).toBe(text);
});
