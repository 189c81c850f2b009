import { cleanDialHandle } from '../../foundation/addresses';
import { atDomain, userPart } from '../../foundation/addressParts';
import { timestampedLog } from '../../foundation/log';
import { applyLeadingZeroRule, type PstnRules, stripTrunkZeroAfterCountryCode } from '../../foundation/phoneNumbers';

type Rewrite = (target: string, rules: PstnRules) => string;

/** From how people write a number to how the user's server wants it dialled, in this order. */
const rewrites: Record<string, Rewrite> = {
  'separators removed': cleanDialHandle<string>,
  'trunk zero removed': stripTrunkZeroAfterCountryCode,
  'leading zero replaced': (target, rules) => applyLeadingZeroRule(userPart(target), rules) + atDomain(target),
  // An empty text counts: some servers want the number without its "+".
  'plus replaced': (target, { replacePlus }) =>
    replacePlus !== undefined && target.startsWith('+') ? replacePlus + target.slice(1) : target,
};

export function dialledTarget(target: string, rules: PstnRules): string {
  return Object.entries(rewrites).reduce((before, [what, rewrite]) => {
    const after = rewrite(before, rules);
    if (after !== before) timestampedLog(`[pstn] ${what}:`, before, '->', after);
    return after;
  }, target);
}
