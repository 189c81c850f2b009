import { createMessage, encrypt, enums, generateKey, readKey, readMessage, readPrivateKey, sign } from 'openpgp';
import { beforeAll, expect, test } from 'vitest';
import type { KeyPair } from '../../src/platform/pgp';
import { usePhone } from '../../src/platform/phone';
import { armourFile } from '../../src/transfer/armouredFile';
import { memoryPhone, startRun } from '../../test/memoryPhone';
import { nodePgp } from './nodePgp';
import { pgpEngine } from './pgpEngine';

const TEXT = 'Grüße\r\nan alle 👋\nzusammen ';
let alice: KeyPair;
let bob: KeyPair;

/** As small and quick as keys get: only Alice's comes from the engine. */
async function quickKey(name: string, date = new Date()): Promise<KeyPair> {
  const { privateKey, publicKey } = await generateKey({ type: 'curve25519', userIDs: [{ name }], date });
  return { private: privateKey, public: publicKey };
}

beforeAll(async () => {
  [alice, bob] = await Promise.all([pgpEngine.generate('alice@alpha.test'), quickKey('bob@alpha.test')]);
}, 60_000);

test('a new key is RSA 4096 and names its owner', async () => {
  const described = await nodePgp('describeKey', alice.public);
  expect(described).toMatchObject({ isPrivate: false, userIds: ['alice@alpha.test'] });
  expect(described.fingerprint).toMatch(/^[0-9a-f]{40}$/);
  expect(alice.public.length).toBeGreaterThan(1500); // 4096 bits twice, with signatures, in base64
  await expect(nodePgp('describeKey', 'no key')).rejects.toThrow();
});

test('everybody to whom a text is encrypted reads it unchanged; others are told that it is for another key', async () => {
  const armour = await nodePgp('encrypt', TEXT, `${alice.public}\n${bob.public}`);
  expect(await nodePgp('decrypt', armour, alice.private)).toBe(TEXT);
  expect(await nodePgp('decrypt', armour, bob.private)).toBe(TEXT);
  const mallory = await quickKey('mallory@alpha.test');
  await expect(nodePgp('decrypt', armour, mallory.private)).rejects.toMatchObject({ code: 'wrong-key' });
  await expect(nodePgp('decrypt', 'no message', alice.private)).rejects.not.toHaveProperty('code', 'wrong-key');
});

test('a key that was made on a phone whose clock is ahead can be used at once', async () => {
  const carol = await quickKey('carol@alpha.test', new Date(Date.now() + 3_600_000));
  await expect(nodePgp('describeKey', carol.public)).resolves.toMatchObject({ isPrivate: false });
  const armour = await nodePgp('encrypt', TEXT, `${bob.public}\n${carol.public}`);
  for (const reader of [bob, carol]) expect(await nodePgp('decrypt', armour, reader.private)).toBe(TEXT);
  const signature = await nodePgp('sign', TEXT, carol.private, '');
  expect(await nodePgp('verify', signature, TEXT, carol.public)).toBe(true);
});

test('a signature holds for its text and its signer only', async () => {
  const signature = await nodePgp('sign', TEXT, alice.private, '');
  expect(await nodePgp('verify', signature, TEXT, alice.public)).toBe(true);
  expect(await nodePgp('verify', signature, `${TEXT}!`, alice.public)).toBe(false);
  expect(await nodePgp('verify', signature, TEXT, bob.public)).toBe(false);
});

test('a signature from a phone whose clock is ahead holds, too', async () => {
  const signingKeys = await readPrivateKey({ armoredKey: bob.private });
  const date = new Date(Date.now() + 5000);
  const signature = await sign({ message: await createMessage({ text: TEXT }), signingKeys, detached: true, date });
  expect(await nodePgp('verify', signature, TEXT, bob.public)).toBe(true);
  expect(await nodePgp('verify', signature, `${TEXT}!`, bob.public)).toBe(false);
});

test('a password opens what it closed, and guessing is made as slow as the format allows', async () => {
  const armour = await nodePgp('encryptWithPassword', TEXT, 'correct horse');
  expect(await nodePgp('decryptWithPassword', armour, 'correct horse')).toBe(TEXT);
  await expect(nodePgp('decryptWithPassword', armour, 'wrong horse')).rejects.toThrow();
  const [encryptedKey] = (await readMessage({ armoredMessage: armour })).packets.filterByTag(
    enums.packet.symEncryptedSessionKey,
  );
  expect(encryptedKey).toMatchObject({ s2k: { c: 255 } });
});

test('a file comes back from the binary message, and from the armour that the app makes of it', async () => {
  const { phone } = startRun(memoryPhone('alice'));
  usePhone(phone);
  const { files, pgp } = phone;
  const photo = phone.crypto.randomBytes(200_000);
  await files.writeBytes('/caches/photo', photo);
  await pgp.encryptFile('/caches/photo', '/caches/sealed', `${alice.public}\n${bob.public}`);
  await armourFile('/caches/sealed', '/caches/sealed.asc');
  await pgp.decryptFile('/caches/sealed', '/caches/first', alice.private, photo.length);
  await pgp.decryptFile('/caches/sealed.asc', '/caches/second', bob.private, photo.length);
  expect(await files.readBytes('/caches/first')).toEqual(photo);
  expect(await files.readBytes('/caches/second')).toEqual(photo);
});

test('a small message that unpacks to more than it may stays closed, and of many hidden recipients few are tried', async () => {
  const config = { preferredCompressionAlgorithm: enums.compression.zlib };
  const encryptionKeys = await readKey({ armoredKey: bob.public });
  const bomb = await encrypt({ message: await createMessage({ text: 'a'.repeat(9_000_000) }), encryptionKeys, config });
  expect(bomb.length).toBeLessThan(50_000);
  await expect(nodePgp('decrypt', bomb, bob.private)).rejects.toMatchObject({ code: 'too-large' });
  const bytes = new TextEncoder().encode(bomb);
  await expect(nodePgp('decryptBytes', bytes, bob.private, 1e6)).rejects.toMatchObject({ code: 'too-large' });

  const others = await Promise.all(Array.from({ length: 20 }, () => quickKey('mallory@alpha.test')));
  const keys = await Promise.all([...others, bob].map((pair) => readKey({ armoredKey: pair.public })));
  const hidden = await encrypt({ message: await createMessage({ text: 'hi' }), encryptionKeys: keys, wildcard: true });
  await expect(nodePgp('decrypt', hidden, bob.private)).rejects.toMatchObject({ code: 'wrong-key' });
});
