import { beforeAll, expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { usePhone } from '../platform/phone';
import { buildDigestAuthHeader, parseDigestChallenge } from './digest';

beforeAll(() => usePhone(startRun(memoryPhone('digest')).phone));

test.each([
  [
    'Digest realm="a, b", nonce=abc, qop="auth,auth-int", algorithm=md5',
    { realm: 'a, b', nonce: 'abc', algorithm: 'md5' },
  ],
  ["digest Realm='r' , NONCE = 'n', opaque=\"o=1\"", { realm: 'r', nonce: 'n', opaque: 'o=1' }],
  ['Digest realm="r"', null],
  ['', null],
])('%s is read as %o', (header, challenge) => expect(parseDigestChallenge(header)).toEqual(challenge));

test('the answer is that of RFC 2617, section 3.5', () => {
  const challenge = { realm: 'testrealm@host.com', nonce: 'dcd98b7102dd2f0e8b11d0f600bfb0c093', opaque: '5ccc069c' };
  const login = { username: 'Mufasa', password: 'Circle Of Life', method: 'GET', uri: '/dir/index.html', challenge };
  const header = buildDigestAuthHeader(login, '0a4f113b');
  expect(header).toContain('response="6629fae49393a05397450978507c4ef1"');
  expect(header).toMatch(/^Digest username="Mufasa", realm="testrealm@host.com", .*, opaque="5ccc069c"$/);
});

test('only MD5 is answered', () => {
  const challenge = { realm: 'r', nonce: 'n', algorithm: 'MD5-sess' };
  const login = { username: 'u', password: 'p', method: 'GET', uri: '/', challenge };
  expect(() => buildDigestAuthHeader(login)).toThrow('Unsupported digest algorithm: MD5-SESS');
});
