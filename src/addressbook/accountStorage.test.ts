import { expect, test, vi } from 'vitest';
import { offlineAccount, OWN } from '../../test/offlineAccount';
import { libraryMessage } from '../../test/receiver';

const CHANGED = 'application/nuvra-storage-changed';

test('only the own account can say that its storage has changed', async () => {
  const { nuvra } = await offlineAccount();
  const heard = vi.spyOn(nuvra._keyStoreGet(), 'handleChanged').mockReturnValue(false);
  for (const [contentType, sender] of [
    [CHANGED, 'mallory@alpha.test'],
    ['application/nuvra-api-token', OWN],
    [CHANGED, `sip:${OWN.toUpperCase()}`],
    [CHANGED, OWN],
  ] as const)
    nuvra._handleAccountStorageMessage(libraryMessage(sender, { contentType, sender }), 'live');
  expect(heard.mock.calls).toEqual([[`sip:${OWN.toUpperCase()}`], [OWN]]);
});

test('a changed key is compared with the phone once the address book of the server is here', async () => {
  const { nuvra } = await offlineAccount();
  const store = nuvra._keyStoreGet();
  vi.spyOn(store, 'handleChanged').mockReturnValue(true);
  const fetched = vi.spyOn(store, 'fetch').mockResolvedValue('present');
  const compared = vi.spyOn(nuvra, '_keyEscrowEnsure').mockRejectedValue(new Error('The server is away'));
  const notice = libraryMessage('', { contentType: CHANGED, sender: OWN });
  nuvra._abHasServerData = () => false;
  nuvra._handleAccountStorageMessage(notice, 'live');
  await nuvra._yieldToEventLoop();
  expect(fetched).toHaveBeenCalledOnce();
  expect(compared).not.toHaveBeenCalled();
  nuvra._abHasServerData = () => true;
  nuvra._handleAccountStorageMessage(notice, 'carbon');
  await expect.poll(() => compared.mock.calls).toEqual([[OWN]]);
});
