import { hexOfLength } from '../foundation/hexadecimal';
import { parseOutsideJson } from '../foundation/outsideJson';
import type { Header } from '../nuvrartc/types';
import { phone } from '../platform/phone';
import { canonicalJson } from './canonicalJson';

export { ZRTP_NEGOTIATION as ZRTP_CONTENT_TYPE } from '../foundation/contentTypes';
import { textOf } from '../foundation/outsideInput';

/** The newest way to agree on keys that this phone knows; it knows the older ones too. */
export const NEWEST_VERSION = 3;
export const CIPHER_SUITE = 'AES-128-GCM';

export const ZRTP_CAPABILITY_HEADER_NAME = 'X-Nuvra-ZRTP';
export const ZRTP_CAPABILITY_HEADER_VALUE = `v=${NEWEST_VERSION}; suites=${CIPHER_SUITE}`;

export interface ZrtpCapability {
  version: number;
  suites: string[];
}

const isKnownVersion = (version: unknown): version is number =>
  typeof version === 'number' && version >= 1 && version <= NEWEST_VERSION;

export function parseZrtpCapability(value: unknown): ZrtpCapability | null {
  if (typeof value !== 'string') return null;
  const capability: ZrtpCapability = { version: Number.NaN, suites: [] };
  for (const piece of value.split(';')) {
    const [, name = '', text = ''] = /^([^=]*)=(.*)$/s.exec(piece) ?? [];
    const key = name.trim().toLowerCase();
    const version = Number.parseInt(text, 10);
    if (key === 'v' && !Number.isNaN(version)) capability.version = version;
    if (key === 'suites')
      capability.suites = text
        .split(',')
        .map((suite) => suite.trim())
        .filter(Boolean);
  }
  return isKnownVersion(capability.version) ? capability : null;
}

export function peerSupportsZrtpFromHeaders(headers: readonly Header[]): ZrtpCapability | null {
  return parseZrtpCapability(headers.find(({ name }) => name === ZRTP_CAPABILITY_HEADER_NAME)?.value);
}

export type KeyMessageType = 'probe' | 'accept' | 'recv_ready' | 'sender_ready';

export interface RetainedSecretId {
  device_id: string;
  rs_id_hex: string;
}

/** As it travels. Its members go out in this order. */
export interface ZrtpNegotiationMessage {
  v: number;
  type: KeyMessageType;
  call_id: string;
  ephem_pub_hex?: string;
  suites?: string[];
  /** Of the secret that the sender has kept for the other side. */
  rs_id_hex?: string;
  device_id?: string;
  /** The same for each of the other side's devices. */
  rs_id_hex_candidates?: RetainedSecretId[];
  sig?: string;
}

/** One that has arrived: members that make no sense are missing. */
export interface ReceivedKeyMessage {
  version: number;
  callId: string | null;
  type: string;
  /** Null: it is missing. Empty: it is no key. */
  publicKey: string | null;
  offersSuite: boolean;
  deviceId: string | null;
  secretId: string | null;
  candidates: RetainedSecretId[];
  signature: string | null;
  /** What the signature covers. */
  signedText: string;
}

/** Null for what is no message of a version that this phone knows. */
export function parseKeyMessage(body: string): ReceivedKeyMessage | null {
  const message = parseOutsideJson(body);
  if (typeof message !== 'object' || message === null || Array.isArray(message)) return null;
  const { sig, ...signed } = message as Record<string, unknown>;
  const { call_id, device_id, ephem_pub_hex, rs_id_hex, rs_id_hex_candidates, suites, type, v } = signed;
  if (!isKnownVersion(v)) return null;
  const hasSuites = Array.isArray(suites) && suites.length > 0;
  return {
    version: Math.floor(v),
    callId: textOf(call_id),
    type: String(type),
    publicKey: ephem_pub_hex ? (hexOfLength(ephem_pub_hex, 64) ?? '') : null,
    offersSuite: !hasSuites || suites.includes(CIPHER_SUITE),
    deviceId: textOf(device_id),
    secretId: hexOfLength(rs_id_hex, 16),
    candidates: Array.isArray(rs_id_hex_candidates) ? rs_id_hex_candidates.flatMap(candidate) : [],
    signature: textOf(sig),
    signedText: canonicalJson(signed),
  };
}

function candidate(value: unknown): RetainedSecretId[] {
  const { device_id, rs_id_hex } = Object(value) as Record<string, unknown>;
  const [device, id] = [textOf(device_id), hexOfLength(rs_id_hex, 16)];
  return device && id ? [{ device_id: device, rs_id_hex: id }] : [];
}

/** Null when it can't be signed. */
export async function signPayload(privateKey: string, message: ZrtpNegotiationMessage): Promise<string | null> {
  const { sig: _, ...signed } = message;
  try {
    return await phone.pgp.sign(canonicalJson(signed), privateKey, '');
  } catch (error) {
    console.log('[zrtp] PGP sign failed:', error);
    return null;
  }
}

export async function verifyPayload(publicKey: string, signedText: string, signature: string): Promise<boolean> {
  try {
    return await phone.pgp.verify(signature, signedText, publicKey);
  } catch (error) {
    console.log('[zrtp] PGP verify failed:', error);
    return false;
  }
}
