import { isFinal } from '../nuvrartc';
import type { Account, StorageAnswer } from '../nuvrartc/types';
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
      // Not every account has a storage behind it, nor every server.
      if (!keeper.fetchPrivateKey) return null;
      const answer = serverAnswer<StorageAnswer>((answered) => keeper.fetchPrivateKey(etag, answered));
      return answer.catch((error: Error) => {
        if (isFinal(error)) return null;
        throw error;
      });
    },
    store: async (request) => serverAnswer((answered) => account().storePrivateKey(request, answered)),
  };
}
