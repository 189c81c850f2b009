import { isPlaceholderCallerId } from '../accounts/callerIds';
import type { PstnAccount } from '../accounts/signingIn/serverConfiguration';
import { operations } from '../core/operations';
import { isPhoneNumber } from '../foundation/addresses';
import { userPart } from '../foundation/addressParts';
import { timestampedLog } from '../foundation/log';

export type PstnObstacle = 'pstn-disabled' | 'no-caller-id' | 'no-credit';

/** Why the server would refuse a call to a telephone number; null when it would not. */
export function pstnObstacle({ balance, caller_id, enabled, prepaid }: PstnAccount): PstnObstacle | null {
  if (!enabled) return 'pstn-disabled';
  const callerId = caller_id?.trim() ?? '';
  if (!callerId || isPlaceholderCallerId(callerId)) return 'no-caller-id';
  return prepaid && !(typeof balance === 'number' && balance > 0) ? 'no-credit' : null;
}

export const pstnGate = operations({
  /** Answers whether a call to a telephone number has to wait, and shows the user what is missing. */
  _pstnGateBlocks(target: string): boolean {
    const { accountInfo, serverSettingsUrl } = this.state;
    if (!isPhoneNumber(userPart(target)) || !serverSettingsUrl || !accountInfo?.pstn) return false;
    const obstacle = pstnObstacle(accountInfo.pstn);
    if (!obstacle) return false;
    timestampedLog('[pstn-gate]', target, 'is not called:', obstacle);
    if (obstacle === 'no-caller-id') this.setState({ showSetCallerIdModal: true });
    else this._openCreditInfo();
    return true;
  },
});
