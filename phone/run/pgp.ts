import type { Files } from '../../src/platform/files';
import type { Pgp } from '../../src/platform/pgp';
import type { PgpEngine } from './pgpEngine';

/** Asks the engine, wherever it runs. */
export type AskPgp = <Name extends keyof PgpEngine>(
  name: Name,
  ...given: Parameters<PgpEngine[Name]>
) => ReturnType<PgpEngine[Name]>;

export const pgpWith = (ask: AskPgp, files: Files): Pgp => ({
  generate: (userId) => ask('generate', userId),
  encrypt: (text, publicKeys) => ask('encrypt', text, publicKeys),
  decrypt: (armour, privateKey) => ask('decrypt', armour, privateKey),
  sign: (text, privateKey, passphrase) => ask('sign', text, privateKey, passphrase),
  verify: (signature, text, publicKey) => ask('verify', signature, text, publicKey),
  encryptWithPassword: (text, password) => ask('encryptWithPassword', text, password),
  decryptWithPassword: (armour, password) => ask('decryptWithPassword', armour, password),
  encryptFile: async (from, to, publicKeys) =>
    files.writeBytes(to, await ask('encryptBytes', await files.readBytes(from), publicKeys)),
  decryptFile: async (from, to, privateKey, mostBytes) =>
    files.writeBytes(to, await ask('decryptBytes', await files.readBytes(from), privateKey, mostBytes)),
  describeKey: (armour) => ask('describeKey', armour),
});
