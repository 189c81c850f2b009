/** Primitives that answer at once. Texts are taken as UTF-8; digests are lower-case hexadecimal. */
export interface Crypto {
  randomBytes(length: number): Uint8Array;
  uuid(): string;
  toBase64(bytes: Uint8Array): string;
  fromBase64(base64: string): Uint8Array;
  md5(data: string | Uint8Array): string;
  sha1(data: string | Uint8Array): string;
  sha256(data: string | Uint8Array): string;
  hmacSha256(key: Uint8Array, data: Uint8Array): Uint8Array;

  /** Keys and the secret that two sides share are 32 bytes. A peer's key that leads to no secret is an error. */
  x25519PublicKey(secretKey: Uint8Array): Uint8Array;
  x25519SharedSecret(secretKey: Uint8Array, peerKey: Uint8Array): Uint8Array;

  /** XSalsa20-Poly1305 with a key of 32 bytes; a nonce of 24 bytes serves once. Opening answers null for altered data. */
  sealBox(data: Uint8Array, nonce: Uint8Array, key: Uint8Array): Uint8Array;
  openBox(box: Uint8Array, nonce: Uint8Array, key: Uint8Array): Uint8Array | null;
}
