import {
  createMessage,
  decrypt,
  decryptKey,
  encrypt,
  enums,
  generateKey,
  type Key,
  type KeyID,
  type Message,
  type PrivateKey,
  readKey,
  readMessage,
  readPrivateKey,
  readSignature,
  sign,
  verify,
} from 'openpgp';
import type { KeyInfo, KeyPair } from '../../src/platform/pgp';
import { fromUtf8, toUtf8 } from '../storage/encoding';

const config = { preferredHashAlgorithm: enums.hash.sha512, preferredSymmetricAlgorithm: enums.symmetric.aes256 };
/** The highest count that the format can express, about 65 million bytes hashed: passwords are guessable. */
export const passwordConfig = { ...config, s2kIterationCountByte: 255 };

/** As much as one frame from the server holds: a text that unpacks to more was made to fill the memory. */
const MOST_TEXT_BYTES = 8 * 1024 * 1024;
/** Each costs a moment, and a message can name thousands that could be the reader. */
const MOST_RECIPIENTS = 20;

type AnyMessage = Message<string> | Message<Uint8Array>;

/** Texts travel as their bytes: the library's own way rewrites line ends. */
const messageOf = (text: string): Promise<Message<Uint8Array>> =>
  createMessage({ binary: toUtf8(text), format: 'utf8' });

/** A long list is decrypted with few keys; reading them again for each message would take longer than the messages. */
const read = new Map<string, Promise<PrivateKey>>();
const MOST_READ = 8;
function privateKeyOf(armour: string): Promise<PrivateKey> {
  const key = read.get(armour) ?? readPrivateKey({ armoredKey: armour });
  read.delete(armour);
  read.set(armour, key); // the last one used goes last
  for (const oldest of [...read.keys()].slice(0, -MOST_READ)) read.delete(oldest);
  return key;
}

/** "Armoured keys joined by a line feed": the library itself reads only the first. */
function publicKeysOf(armours: string): Promise<Key[]> {
  const single = armours.split(/(?=-----BEGIN PGP)/).filter((armour) => armour.trim());
  return Promise.all(single.map((armoredKey) => readKey({ armoredKey })));
}

/** A key from a phone whose clock is ahead is good from the first moment on, and not only once that time has come. */
function dateFor(keys: readonly Key[]): Date {
  return new Date(Math.max(Date.now(), ...keys.map((key) => key.getCreationTime().getTime())));
}

const HIDDEN_RECIPIENT = '0'.repeat(16);

const wrongKey = (): Error => Object.assign(new Error('Encrypted for another key'), { code: 'wrong-key' });

const recipientOf = (sessionKey: object): string => (sessionKey as { publicKeyID?: KeyID }).publicKeyID?.toHex() ?? '';

/** Opens the message for who has the key, up to so many bytes. */
async function open(message: AnyMessage, privateKey: string, mostBytes: number): Promise<Uint8Array> {
  const decryptionKeys = await privateKeyOf(privateKey);
  const own = new Set(decryptionKeys.getKeyIDs().map((id) => id.toHex()));
  const { packets } = message;
  const sessionKeys = packets.filterByTag(enums.packet.publicKeyEncryptedSessionKey);
  const named = sessionKeys.filter((sessionKey) => own.has(recipientOf(sessionKey)));
  const hidden = sessionKeys.filter((sessionKey) => recipientOf(sessionKey) === HIDDEN_RECIPIENT);
  const tried = new Set<unknown>([...named, ...hidden].slice(0, MOST_RECIPIENTS));
  if (tried.size === 0) throw wrongKey();
  const passedOver = new Set<unknown>(sessionKeys.filter((sessionKey) => !tried.has(sessionKey)));
  packets.splice(0, packets.length, ...packets.filter((packet) => !passedOver.has(packet)));
  try {
    const limited = { ...config, maxDecompressedMessageSize: mostBytes };
    return (await decrypt({ message, decryptionKeys, format: 'binary', config: limited })).data;
  } catch (error) {
    if ((error as Error).message.includes('size exceeded')) throw Object.assign(error as Error, { code: 'too-large' });
    throw named.length > 0 ? error : wrongKey(); // nobody was named, and it was for somebody else
  }
}

function isArmoured(bytes: Uint8Array): boolean {
  const head = new TextDecoder('latin1').decode(bytes.subarray(0, 64));
  return head.trimStart().startsWith('-----BEGIN PGP');
}

/** What runs away from the main thread. Arguments and answers are texts, bytes and plain records. */
export const pgpEngine = {
  async generate(userId: string): Promise<KeyPair> {
    const { privateKey, publicKey } = await generateKey({
      type: 'rsa',
      rsaBits: 4096,
      userIDs: [{ name: userId }],
      config,
    });
    return { private: privateKey, public: publicKey };
  },

  async encrypt(text: string, publicKeys: string): Promise<string> {
    const encryptionKeys = await publicKeysOf(publicKeys);
    return encrypt({ message: await messageOf(text), encryptionKeys, date: dateFor(encryptionKeys), config });
  },

  async decrypt(armour: string, privateKey: string): Promise<string> {
    const message = await readMessage({ armoredMessage: armour });
    return fromUtf8(await open(message, privateKey, MOST_TEXT_BYTES));
  },

  async sign(text: string, privateKey: string, passphrase: string): Promise<string> {
    const key = await privateKeyOf(privateKey);
    const signingKeys = key.isDecrypted() ? key : await decryptKey({ privateKey: key, passphrase });
    return sign({ message: await createMessage({ text }), signingKeys, detached: true, date: dateFor([key]), config });
  },

  async verify(signature: string, text: string, publicKey: string): Promise<boolean> {
    const given = await readSignature({ armoredSignature: signature });
    const signedAt = given.packets.map(({ created }) => Number(created));
    const { signatures } = await verify({
      message: await createMessage({ text }),
      signature: given,
      verificationKeys: await readKey({ armoredKey: publicKey }),
      date: new Date(Math.max(Date.now(), ...signedAt)), // no two phones have quite the same time
    });
    const checks = await Promise.allSettled(signatures.map((one) => one.verified));
    return checks.some((check) => check.status === 'fulfilled');
  },

  async encryptWithPassword(text: string, password: string): Promise<string> {
    return encrypt({ message: await messageOf(text), passwords: password, config: passwordConfig });
  },

  async decryptWithPassword(armour: string, password: string): Promise<string> {
    const message = await readMessage({ armoredMessage: armour });
    return fromUtf8((await decrypt({ message, passwords: password, format: 'binary' })).data);
  },

  async encryptBytes(bytes: Uint8Array, publicKeys: string): Promise<Uint8Array> {
    const encryptionKeys = await publicKeysOf(publicKeys);
    const message = await createMessage({ binary: bytes });
    return encrypt({ message, encryptionKeys, date: dateFor(encryptionKeys), format: 'binary', config });
  },

  async decryptBytes(bytes: Uint8Array, privateKey: string, mostBytes: number): Promise<Uint8Array> {
    const message = isArmoured(bytes)
      ? await readMessage({ armoredMessage: new TextDecoder('latin1').decode(bytes) })
      : await readMessage({ binaryMessage: bytes });
    return open(message, privateKey, mostBytes);
  },

  async describeKey(armour: string): Promise<KeyInfo> {
    const key = await readKey({ armoredKey: armour });
    await key.getEncryptionKey(undefined, dateFor([key])); // rejects when it is expired, revoked or only signs
    return {
      fingerprint: key.getFingerprint(),
      keyId: key.getKeyID().toHex(),
      isPrivate: key.isPrivate(),
      userIds: key.getUserIDs(),
    };
  },
};

export type PgpEngine = typeof pgpEngine;
