/** Primitives that answer at once. Texts are taken as UTF-8; digests are lower-case hexadecimal. */
export interface Crypto {
  randomBytes(length: number): Uint8Array;
  uuid(): string;
  toBase64(bytes: Uint8Array): string;
  fromBase64(base64: string): Uint8Array;
  md5(data: string | Uint8Array): string;
  sha1(data: string | Uint8Array): string;
  sha256(data: string | Uint8Array): string;
}
