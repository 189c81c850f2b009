import { expect, test } from 'vitest';
import { findStoredPassword, isValidLogin, otherAccounts } from './credentials';

test.each([
  ['alice', true],
  ['alice@alpha.test', true],
  ['alice@', true],
  ['alice@alpha.test@beta.test', true],
  ['', false],
  ['alicé@alpha.test', false],
  ['alice@192.168.1.20', false],
  ['alice@2001:db8::1', false],
  ['alice@::ffff:10.0.0.1', false],
  ['alice@a.b', false],
  ['alice@localhost', false],
  ['alice@alpha.', false],
])('"%s" may sign in: %s', (address, isValid) => {
  expect(isValidLogin(address, 'Secret1x')).toBe(isValid);
});

test.each(['', 'sécret'])('"%s" is no password', (password) => {
  expect(isValidLogin('alice', password)).toBe(false);
});

const passwords = { 'Alice@Alpha.test': 'one', 'alice@alpha.test': 'two', 'Bob@alpha.test': 'three' };

test.each([
  ['alice', 'two'],
  ['alice@ALPHA.test', 'one'],
  ['bob', 'three'],
  ['bob@alpha.test', 'three'],
  ['bob@beta.test', null],
  ['bob@', null],
  ['@alpha.test', null],
  ['carol', null],
])('the password stored for "%s" is %s', (typed, password) => {
  expect(findStoredPassword(typed, 'alpha.test', passwords)).toBe(password);
});

test('one switches to accounts with a password, but not to oneself', () => {
  const stored = { 'bob@a.test': 'b', 'alice@a.test': 'a', 'Zoe@a.test': 'z', 'carol@a.test': '', '': 'x' };
  expect(otherAccounts('alice@a.test', stored)).toEqual([
    ['Zoe@a.test', 'z'],
    ['bob@a.test', 'b'],
  ]);
});
