import type { Accounts } from '../accounts/Accounts';
import type { Requests } from '../connections/requests';

/** Accounts publish their key by a message to themselves. */
export const publicKeys = (
  accounts: Accounts,
): Pick<Requests, 'connection-lookup-public-key' | 'account-check-if-key-exists'> => ({
  'connection-lookup-public-key': ({ address }) => ({
    public_key: accounts.find(address.toLowerCase())?.public_key ?? null,
  }),
  'account-check-if-key-exists': ({ account }) => ({ public_key: accounts.find(account)?.public_key ?? null }),
});
