import { expect, test, vi } from 'vitest';
import { changeState } from '../../test/changeState';
import { keysOf } from '../../test/kit/people';
import { OWN, offlineAccount } from '../../test/offlineAccount';

test('whoever closes the dialog while the key is being opened imports nothing, and finds no old news later', async () => {
  const { nuvra, phone } = await offlineAccount();
  await nuvra.ExecuteQuery('insert into accounts (account) values (?)', [OWN]);
  const open = vi.spyOn(phone.pgp, 'decryptWithPassword').mockResolvedValueOnce('');
  const offer = `${keysOf('alice').public}-----BEGIN PGP MESSAGE-----\n\n-----END PGP MESSAGE-----`;
  nuvra.handleRemotePrivateKey(offer);
  await expect.poll(() => nuvra.state.privateKey).toBe(offer);
  await nuvra.decryptPrivateKey('1');
  await expect.poll(() => nuvra.state.privateKeyImportStatus).toBe('Incorrect code');
  nuvra.handleRemotePrivateKey(offer);
  await expect.poll(() => nuvra.state.privateKeyImportStatus).toBe('');

  open.mockImplementationOnce(async () => {
    nuvra.hideImportPrivateKeyModal();
    await changeState(nuvra);
    return keysOf('alice').private;
  });
  await nuvra.decryptPrivateKey('012345');
  await changeState(nuvra);
  expect(nuvra.state).toMatchObject({ privateKeyImportStatus: '', privateKeyImportSuccess: false });
  expect(nuvra.state.keys?.private).toBeFalsy();
});
