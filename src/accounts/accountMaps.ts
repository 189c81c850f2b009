import { domainOf } from '../foundation/addressParts';
import type { AccountsState } from './state';

export interface StoredAccount {
  account: string;
  /** Empty when none was stored. */
  password: string;
  server: string;
  isActive: boolean;
}

type AccountMaps = Pick<AccountsState, 'accounts' | 'serversAccounts' | 'accountPasswords'>;

/** What the sign-in form and the account switch offer. The accounts come with the latest one first. */
export const accountMaps = (latestFirst: StoredAccount[]): AccountMaps => ({
  accounts: Object.fromEntries(latestFirst.map(({ account, server }) => [account, server])),
  serversAccounts: Object.fromEntries(
    latestFirst
      .filter(({ server }) => server)
      .toReversed() // so that the latest of a server stays
      .map(({ account, password, server }) => [server, { account, password }]),
  ),
  accountPasswords: Object.fromEntries(
    latestFirst.filter(({ password }) => password).map(({ account, password }) => [account, password]),
  ),
});

export const withoutAccount = (
  account: string,
  { accounts, serversAccounts, accountPasswords }: AccountMaps,
): AccountMaps => ({
  accounts: without(accounts, (address) => address === account),
  accountPasswords: without(accountPasswords, (address) => address === account),
  serversAccounts: without(serversAccounts, (_server, stored) => stored.account === account),
});

const without = <Value>(
  map: Record<string, Value>,
  gone: (key: string, value: Value) => boolean,
): Record<string, Value> => Object.fromEntries(Object.entries(map).filter(([key, value]) => !gone(key, value)));

/** Servers don't tell "Alice" from "alice", but all that is stored for an account goes by one spelling. */
export function storedForm(address: string, stored: string[]): string {
  const plain = address.toLowerCase();
  return (
    [address, plain].find((form) => stored.includes(form)) ?? stored.find((one) => one.toLowerCase() === plain) ?? plain
  );
}

/** Where to look for an account's server: where it was registered last, then at the domain of its address. */
export const serversOf = (account: string, server = ''): string[] => [
  ...new Set([server, domainOf(account)].filter(Boolean)),
];
