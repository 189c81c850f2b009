// @vitest-environment node
import { generateKey, readKey } from 'openpgp';
import { beforeAll, expect, test } from 'vitest';
import { keysOf } from '../../test/kit/people';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { usePhone } from '../platform/phone';
import { findBlocks, pgpKeyIds } from './armour';

/** From another tool, with packets of the old form. */
const carol = `-----BEGIN PGP PRIVATE KEY BLOCK-----
Comment: Carol's

lFgEazYEzhYJKwYBBAHaRw8BAQdANKIG3+JvvFj7QvWPckCWYA7oFgLS3iTMeyMH
yoO3tJQAAQCVaafCBAN28ZYojWYQ9QoBul7zMGyO4rjR794TZKVpihATtBBjYXJv
bEBhbHBoYS50ZXN0iJAEExYIADgWIQRVSoPjRqMINIoomz917jZuOx0L7AUCazYE
zgIbAwULCQgHAgYVCgkICwIEFgIDAQIeAQIXgAAKCRB17jZuOx0L7AvTAP9Bci8C
1dw/RHgD7wwBX6QIoPmRbvUh5QP6FSnQi9YBZgEAvCaRv3DhZ+RIflxE5XkzOLWw
ncdDPCit7E/qN+Sh3QicXQRrNgTOEgorBgEEAZdVAQUBAQdAqI9XTZFT/DfFEzBG
3qAKpuWffYEzi11AmmbYZxBcChwDAQgHAAD/av/wDLGYzj2KbAY2+zZEvgW27g1e
s4Pq4VGR/DFfpwARR4h4BBgWCAAgFiEEVUqD40ajCDSKKJs/de42bjsdC+wFAms2
BM4CGwwACgkQde42bjsdC+wcRwEA2mpwyFQKYZ3afk9P9HIwQ8cGETx63/J1QJu9
lnD5axsBAO1Ed7ryKTEWV5KnJqO+D5t+4IYz1s0XvAe3vlsBccwD
=2Z70
-----END PGP PRIVATE KEY BLOCK-----`;

beforeAll(() => usePhone(startRun(memoryPhone('alice')).phone));

test('both halves of a pair have the fingerprints that everybody else sees', async () => {
  const nist = await generateKey({ type: 'ecc', curve: 'nistP256', userIDs: [{ name: 'bob' }] });
  for (const pair of [keysOf('alice'), { public: nist.publicKey, private: nist.privateKey }]) {
    const key = await readKey({ armoredKey: pair.public });
    const fingerprints = [key, ...key.getSubkeys()].map((one) => one.getFingerprint().toUpperCase());
    const ids = pgpKeyIds(pair.public.replaceAll('\n', '\r\n'));
    expect(ids.map(({ fingerprint }) => fingerprint)).toEqual(fingerprints);
    expect(pgpKeyIds(pair.private)).toEqual(ids);
  }
  expect(pgpKeyIds(carol)).toEqual([
    { type: 'primary', fingerprint: '554A83E346A308348A289B3F75EE366E3B1D0BEC', keyId: '75EE366E3B1D0BEC' },
    { type: 'subkey', fingerprint: '110C78A1BF9940F5DEF9190B873F7C32FCF18D4D', keyId: '873F7C32FCF18D4D' },
  ]);
});

test('a text that is no key, or half of one, has no keys', () => {
  const cutOff = carol.replace(/zgIb[^]*=2Z70/, '');
  for (const text of ['', 'hello', carol.slice(0, 400), cutOff, carol.replaceAll('A', '*')]) {
    expect(pgpKeyIds(text)).toEqual([]);
  }
});

test('blocks are found by kind, whatever stands around and between them', () => {
  const message = '-----BEGIN PGP MESSAGE-----\n\nabc\n-----END PGP MESSAGE-----';
  const unfinished = '-----BEGIN PGP MESSAGE-----\n';
  const { public: alice } = keysOf('alice');
  expect(findBlocks(`See below.\r\n${alice}${unfinished}${message} Bye${unfinished}`)).toEqual({
    public: [alice.trim()],
    private: [],
    message: [message],
  });
});
