import { phone } from '../platform/phone';

const POLYNOMIAL = 0x1864cfb;
let table: Uint32Array | null = null;

/** The checksum of OpenPGP armour, fed piece by piece. */
export function crc24Init(): number {
  return 0xb704ce;
}

export function crc24UpdateFromBase64(crc: number, base64: string): number {
  table ??= makeTable();
  let next = crc;
  for (const byte of phone.crypto.fromBase64(base64)) {
    next = ((next << 8) ^ table[((next >> 16) ^ byte) & 0xff]!) & 0xffffff;
  }
  return next;
}

/** Four characters, as they stand behind the "=" of the armour's last line. */
export function crc24Checksum(crc: number): string {
  return phone.crypto.toBase64(Uint8Array.of(crc >> 16, crc >> 8, crc));
}

function makeTable(): Uint32Array {
  return Uint32Array.from({ length: 256 }, (_, byte) => {
    let entry = byte << 16;
    for (let bit = 0; bit < 8; bit++) {
      entry <<= 1;
      if (entry & 0x1000000) entry ^= POLYNOMIAL;
    }
    return entry & 0xffffff;
  });
}
