import type { Account } from '../nuvrartc/types';
import type { KeyTransport } from './KeyStore';
import { serverAnswer } from './serverAnswer';

/** Over whichever account object is in use at the moment. */
export function keyTransport(findAccount: () => Account | null): KeyTransport {
  const account = (): Account => {
    const found = findAccount();
    if (!found) throw new Error('no account');
    return found;
  };
  return {
    isRegistered: () => findAccount()?.registrationState === 'registered',
    async fetch(etag) {
      const keeper = account();
      // Not every account has a storage behind it.
      if (!keeper.fetchPrivateKey) return null;
      return serverAnswer((answered) => keeper.fetchPrivateKey(etag, answered));
    },
    store: async (request) => serverAnswer((answered) => account().storePrivateKey(request, answered)),
  };
}
