import { expect, test } from 'vitest';
import { canonicalJson } from './canonicalJson';
import { parseKeyMessage, parseZrtpCapability, peerSupportsZrtpFromHeaders } from './keyMessages';

test.each([
  ['v=3; suites=AES-128-GCM', { version: 3, suites: ['AES-128-GCM'] }],
  [' V = 2 ;; SUITES = a , b ,; x=1', { version: 2, suites: ['a', 'b'] }],
  ['v=1; v=2', { version: 2, suites: [] }],
  ['v=4', null],
  ['v=0', null],
  ['suites=AES-128-GCM', null],
  ['', null],
  [undefined, null],
])('%s tells %j', (value, capability) => expect(parseZrtpCapability(value)).toEqual(capability));

test('the header has exactly its name', () => {
  expect(peerSupportsZrtpFromHeaders([{ name: 'x-nuvra-zrtp', value: 'v=3' }])).toBeNull();
  expect(peerSupportsZrtpFromHeaders([{ name: 'X-Nuvra-ZRTP', value: 'v=3' }])?.version).toBe(3);
});

test('a signature covers the same text in whatever order the members came', () => {
  const ids = [{ rs_id_hex: 'a', device_id: 'é"' }];
  expect(canonicalJson({ v: 3, type: 'probe', ids, none: null, yes: true })).toBe(
    String.raw`{"ids":[{"device_id":"é\"","rs_id_hex":"a"}],"none":null,"type":"probe","v":3,"yes":true}`,
  );
  expect(parseKeyMessage('{"v":3,"type":"recv_ready","sig":"s","call_id":"c"}')).toMatchObject({
    signature: 's',
    signedText: '{"call_id":"c","type":"recv_ready","v":3}',
  });
});

const KEY = 'AB'.repeat(32);
test.each([
  [{ ephem_pub_hex: KEY }, { publicKey: KEY.toLowerCase(), offersSuite: true, deviceId: null }],
  [{ ephem_pub_hex: KEY.slice(2) }, { publicKey: '' }],
  [{}, { publicKey: null }],
  [{ suites: [] }, { offersSuite: true }],
  [{ suites: ['ROT13'] }, { offersSuite: false }],
  [{ rs_id_hex: '0123456789ABCDEF' }, { secretId: '0123456789abcdef' }],
  [{ rs_id_hex: '0123456789abcde' }, { secretId: null }],
  [
    {
      rs_id_hex_candidates: [
        null,
        'x',
        { device_id: 'd', rs_id_hex: 'short' },
        { device_id: 'd', rs_id_hex: '0'.repeat(16) },
      ],
    },
    { candidates: [{ device_id: 'd', rs_id_hex: '0'.repeat(16) }] },
  ],
])('of %j counts %j', (members, expected) =>
  expect(parseKeyMessage(JSON.stringify({ v: 3, type: 'probe', call_id: 'c', ...members }))).toMatchObject(expected),
);

test.each(['no JSON', '[]', 'null', '{"v":"3"}', '{"v":4}', '{"v":0}'])('%s is no message', (body) =>
  expect(parseKeyMessage(body)).toBeNull(),
);
