import { expect, test } from 'vitest';
import { formatKey, isPaymentNumber, paymentText } from './paymentDetails';

test.each([
  ['account_number', 'Account Number'],
  ['bankName', 'Bank Name'],
  ['account-holder', 'Account Holder'],
  ['iban', 'Iban'],
  ['ACCOUNT_NUMBER', 'ACCOUNT_NUMBER'],
  ['', ''],
])('the field %s is labelled "%s"', (name, label) => {
  expect(formatKey(name)).toBe(label);
});

test('only account numbers stand in a font of fixed width', () => {
  expect(['IBAN', 'account-number', 'accountNumber', 'bank_account_number'].map(isPaymentNumber)).toEqual([
    true,
    true,
    true,
    false,
  ]);
});

test('accounts are copied with an empty line between them', () => {
  expect(paymentText([{ iban: 'NL91', bic: null }, {}, { reference: 7 }])).toBe('Iban: NL91\nBic: \n\nReference: 7');
  expect(paymentText([])).toBe('');
});
