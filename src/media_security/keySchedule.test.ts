import { beforeAll, expect, test } from 'vitest';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { toHex } from '../foundation/hexadecimal';
import { phone, usePhone } from '../platform/phone';
import { compareSecrets, deriveCallKeys, hkdf, rsIdHexOf, sasOf } from './keySchedule';

beforeAll(() => usePhone(startRun(memoryPhone('keys')).phone));

const bytes = (length: number, from = 0): Uint8Array => Uint8Array.from({ length }, (_, at) => from + at);

test('keys are derived as the standard says', () => {
  // The first case of RFC 5869, whose info happens to be no text: its salt and secret with ours.
  const expected = phone.crypto.hmacSha256(
    phone.crypto.hmacSha256(bytes(13), new Uint8Array(22).fill(0x0b)),
    Uint8Array.from([...new TextEncoder().encode('info'), 1]),
  );
  expect(hkdf(new Uint8Array(22).fill(0x0b), bytes(13), 'info', 16)).toEqual(expected.slice(0, 16));
});

test('whatever both phones must come to stays the same for good', () => {
  const { callerToCallee, calleeToCaller, sas } = deriveCallKeys(bytes(32), null);
  expect([callerToCallee, calleeToCaller, sas]).toMatchInlineSnapshot(`
    [
      {
        "key": "aa297ca8098feaf5fc6e81f1aca7115b",
        "salt": "2d238e3b7acf9638",
      },
      {
        "key": "999beede27033bb20606d9d94610c7cd",
        "salt": "ca4d7e484cbe91b8",
      },
      {
        "chars": "KJUV",
        "emojis": "🐫🦀🐷🐸",
      },
    ]
  `);
  expect(deriveCallKeys(bytes(32), bytes(32, 1)).callerToCallee).not.toEqual(callerToCallee);
  const values = [callerToCallee, calleeToCaller].flatMap(({ key, salt }) => [key.slice(0, 16), salt]);
  expect(new Set(values).size).toBe(4);
});

test('every byte has its letter and its emoji', () => {
  expect(sasOf(Uint8Array.of(0x00, 0x1f, 0x20, 0xff, 0, 0, 0, 0)).chars).toBe('A7A7');
  const emojis = Array.from({ length: 32 }, (_, at) => sasOf(Uint8Array.of(0, 0, 0, 0, at, at, at, at)).emojis);
  expect(new Set(emojis).size).toBe(32);
  for (const four of emojis) expect([...new Intl.Segmenter().segment(four)]).toHaveLength(4);
});

test.each([
  [3, null, null, 'first-time'],
  [3, null, 'b', 'one-sided-peer'],
  [3, 'a', null, 'one-sided-local'],
  [3, 'a', 'a', 'verified'],
  [2, 'a', 'b', 'mismatch'],
  [1, 'a', 'a', 'one-sided-local'],
])('in version %i, secret %s here and %s there means %s', (version, own, peers, continuity) =>
  expect(compareSecrets(version, own, peers)).toBe(continuity),
);

test('only a whole secret has an id', () => {
  expect(rsIdHexOf(bytes(32))).toBe(phone.crypto.sha256(bytes(32)).slice(0, 16));
  expect(rsIdHexOf(bytes(31))).toBeNull();
  expect(toHex(Uint8Array.of(0, 255))).toBe('00ff');
});
