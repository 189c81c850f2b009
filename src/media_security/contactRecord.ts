import { hexOfLength } from '../foundation/hexadecimal';

interface RetainedSecret {
  /** 64 hexadecimal digits. */
  rs1_hex: string;
  /** Milliseconds since 1970. */
  rotatedAt: number;
}

/** What calls with somebody leave behind, so that their phones are known again. It never leaves this one. */
export interface ZrtpContactRecord {
  /** By the other side's device. */
  devices?: Record<string, RetainedSecret>;
  /** Of a device that doesn't say which it is. */
  rs1_hex?: string;
  rs1RotatedAt?: number;

  /** What both people have compared last. */
  lastSas?: string;
  lastEmojis?: string;
  verifiedAt?: number;
  /** Of the contact at that time. */
  publicKey?: string | null;
}

/** Null when nothing usable is kept for that device. */
export function keptSecret(record: ZrtpContactRecord | null, deviceId: string | null): string | null {
  if (deviceId === null) return hexOfLength(record?.rs1_hex, 64);
  const { devices = {} } = record ?? {};
  return Object.hasOwn(devices, deviceId) ? hexOfLength(devices[deviceId]?.rs1_hex, 64) : null;
}
