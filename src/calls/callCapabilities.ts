import { CAPABILITIES } from '../foundation/contentTypes';
import { timestampedLog } from '../foundation/log';
import { parseOutsideJson } from '../foundation/outsideJson';
import type { Call } from '../nuvrartc/types';
import { callingNumber } from './callerRules';

/** The peer can show its screen. */
export const CAP_SCREEN_SHARING = 'screen-sharing';
/** It can be asked to. */
export const CAP_SCREEN_REQUEST = 'screen-request';
/** It shows where somebody points on its screen. */
export const CAP_POINTER = 'pointer';
/** It can be asked to go on in a room. */
export const CAP_CONFERENCE_REQUEST = 'conference-request';

const own = [CAP_SCREEN_SHARING, CAP_SCREEN_REQUEST, CAP_POINTER, CAP_CONFERENCE_REQUEST];

/** Tells the peer what this phone can do in a call: once, and again only when that has failed. Telephones can't read. */
export function sendCallCapabilities(call: Call, conferenceDomain: string): void {
  if (call._nuvraCapabilitiesSent) return;
  call._nuvraCapabilitiesSent = true;
  const { uri } = call.remoteIdentity;
  if (callingNumber(uri, conferenceDomain)) return timestampedLog('[capabilities] skipped -- PSTN destination', uri);
  const failed = (error: unknown): void => {
    call._nuvraCapabilitiesSent = false;
    console.log('[capabilities] send failed:', error);
  };
  try {
    call.sendMessage(JSON.stringify({ version: 1, capabilities: own }), CAPABILITIES, {}, (error) => {
      if (error) failed(error);
    });
    timestampedLog('[capabilities] advertised ->', own.join(','));
  } catch (error) {
    failed(error);
  }
}

/** Null for what is no list. */
export function parseCallCapabilities(body: string): string[] | null {
  const { capabilities } = Object(parseOutsideJson(body)) as { capabilities?: unknown };
  return Array.isArray(capabilities) ? capabilities.filter((one) => typeof one === 'string') : null;
}
