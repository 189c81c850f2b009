import { timestampedLog } from '../../foundation/log';
import { ZRTP_CAPABILITY_HEADER_NAME, ZRTP_CAPABILITY_HEADER_VALUE } from '../../media_security/keyMessages';
import type { Header } from '../../nuvrartc/types';

const ZRTP_CAPABILITY: Header = { name: ZRTP_CAPABILITY_HEADER_NAME, value: ZRTP_CAPABILITY_HEADER_VALUE };

export const USER_AGENT_HEADER_NAME = 'X-Nuvra-User-Agent';
export const DEVICE_ID_HEADER_NAME = 'X-Nuvra-Device-Id';

export interface HeaderFacts {
  /** The user wants to agree on keys with the other side. */
  offersZrtp: boolean;
  userAgent: string;
  deviceId: string;
}

/** The device is told only to whom the user calls. */
export function headersFor(kind: 'INVITE' | '200 OK', { offersZrtp, userAgent, deviceId }: HeaderFacts): Header[] {
  const headers = [
    ...(offersZrtp ? [ZRTP_CAPABILITY] : []),
    { name: USER_AGENT_HEADER_NAME, value: userAgent.trim() },
    ...(kind === 'INVITE' ? [{ name: DEVICE_ID_HEADER_NAME, value: deviceId.trim() }] : []),
  ].filter(({ value }) => value);
  timestampedLog('[call] [headers]', kind, asText(headers));
  return headers;
}

export const asText = (headers: readonly Header[]): string =>
  headers.map(({ name, value }) => `${name}=${value}`).join('; ');
