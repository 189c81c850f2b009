import type { PstnRules } from '../accounts/signingIn/serverConfiguration';
import { isAnonymous, isConferenceUri, isPhoneNumber, pstnWireUriToE164 } from '../foundation/addresses';
import { userPart } from '../foundation/addressParts';
import type { CallHandleKind } from '../platform/callScreen';

export interface CallHandle {
  handle: string;
  handleType: CallHandleKind;
}

/** Under what the phone's call screen, and its list of recent calls, show somebody whom the user has called. */
export function callKitHandle(address: string, rules: PstnRules | null): CallHandle {
  if (!address) return { handle: address, handleType: 'generic' };
  const user = userPart(address);
  if (isConferenceUri(address) || !isPhoneNumber(user)) return { handle: address, handleType: 'email' };
  return { handle: pstnWireUriToE164(user, rules ?? {}), handleType: 'number' };
}

/** The same for somebody who calls. */
export function callerOnCard(address: string, displayName: string): CallHandle & { name: string } {
  const user = userPart(address);
  if (/^[+0]\d+$/.test(user)) return { handle: user, handleType: 'number', name: displayName };
  if (!isAnonymous(address)) return { handle: address, handleType: 'email', name: displayName };
  const isName = displayName && displayName !== address && !isAnonymous(displayName);
  const name = isName ? displayName : 'Unknown contact';
  return { handle: name, handleType: 'email', name };
}
