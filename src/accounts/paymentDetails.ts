/** One way to pay, with the fields that the server's owner chose, in their order. */
export type PaymentAccount = Record<string, unknown>;

/** "account_number" reads as "Account Number"; what is in capitals stays as it is. */
export function formatKey(name: string): string {
  if (name === name.toUpperCase()) return name;
  return name
    .replace(/[_-]+/g, ' ')
    .replace(/([a-z])([A-Z])/g, '$1 $2')
    .trim()
    .split(' ')
    .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
    .join(' ');
}

export function formatValue(value: unknown): string {
  if (value === null || value === undefined) return '';
  return typeof value === 'string' ? value : JSON.stringify(value);
}

/** Numbers that people compare digit by digit. */
export const isPaymentNumber = (name: string): boolean =>
  /^(iban|swift|bic|account|reference|account[_-]?number)$/i.test(name);

/** All accounts as one text, with an empty line between them. */
export const paymentText = (accounts: PaymentAccount[]): string =>
  accounts
    .map((account) =>
      Object.entries(account)
        .map(([name, value]) => `${formatKey(name)}: ${formatValue(value)}`)
        .join('\n'),
    )
    .filter((block) => block !== '')
    .join('\n\n');
