import type { Accounts } from '../accounts/Accounts';
import type { Requests } from '../connections/requests';

/** Everybody may need help, whatever their domain. */
export const SUPPORT_ADDRESS = 'support@alpha.test';

const domainOf = (address: string): string => address.slice(address.indexOf('@') + 1);

/**
 * Accounts publish their key by a message to themselves. It is known in their own domain: people of two domains send each
 * other theirs.
 */
export const publicKeys = (
  accounts: Accounts,
): Pick<Requests, 'connection-lookup-public-key' | 'account-check-if-key-exists'> => ({
  'connection-lookup-public-key': ({ address: given }, line) => {
    const address = given.toLowerCase();
    const domains = [...line.devices.keys()].map(domainOf);
    const isKnownThere = address === SUPPORT_ADDRESS || domains.length === 0 || domains.includes(domainOf(address));
    return { public_key: (isKnownThere && accounts.find(address)?.public_key) || null };
  },
  'account-check-if-key-exists': ({ account }) => ({ public_key: accounts.find(account)?.public_key ?? null }),
});
