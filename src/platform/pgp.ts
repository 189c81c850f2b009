export interface KeyPair {
  public: string;
  private: string;
}

export interface KeyInfo {
  fingerprint: string;
  keyId: string;
  isPrivate: boolean;
  userIds: string[];
}

/**
 * OpenPGP, away from the main thread. A key that does not fit rejects with `code` "wrong-key", what unpacks to more than
 * it may with "too-large"; whatever else goes wrong has another code or none.
 */
export interface Pgp {
  /** RSA 4096, AES-256, SHA-512. */
  generate(userId: string): Promise<KeyPair>;
  /** `publicKeys`: armoured keys, joined by a line feed. */
  encrypt(text: string, publicKeys: string): Promise<string>;
  /** At most 8 MB of text. */
  decrypt(armour: string, privateKey: string): Promise<string>;
  sign(text: string, privateKey: string, passphrase: string): Promise<string>;
  verify(signature: string, text: string, publicKey: string): Promise<boolean>;
  encryptWithPassword(text: string, password: string): Promise<string>;
  decryptWithPassword(armour: string, password: string): Promise<string>;
  /** Writes the binary message; armour is the caller's. */
  encryptFile(from: string, to: string, publicKeys: string): Promise<void>;
  /** Reads binary and armoured messages. */
  decryptFile(from: string, to: string, privateKey: string, mostBytes: number): Promise<void>;
  /** Rejects for a text that is no usable key. */
  describeKey(armour: string): Promise<KeyInfo>;
}
