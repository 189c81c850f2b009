import type { PstnRules } from '../../accounts/signingIn/serverConfiguration';
import {
  cleanDialHandle,
  collapsedPhoneNumber,
  normalizeUri,
  stripTrunkZeroAfterCountryCode,
} from '../../foundation/addresses';
import { userPart } from '../../foundation/addressParts';
import { readDialLink } from '../../foundation/dialLink';
import { timestampedLog } from '../../foundation/log';

/** How the text in the search field becomes an address. A text with a blank inside is a name, and no address. */

export const hasBlank = (text: string): boolean => /\s/.test(text);

/** A pasted address loses its "sip:" or "tel:", and a number its separators; what is typed key by key stays as it is. */
export function repairedSearchText(typed: string, before: string, pstnRules: PstnRules): string {
  const unwrapped = readDialLink(typed)?.target || typed;
  if (unwrapped !== typed) timestampedLog('[pstn] tel: URI unwrapped in search bar:', typed, '->', unwrapped);
  const isByKey = unwrapped === typed && newCharacters(typed, before) <= 1;
  const repaired = isByKey ? typed : dialledNumber(unwrapped, pstnRules);
  if (repaired !== typed)
    timestampedLog('[pstn] search bar value repaired:', typed, '->', repaired, 'pstnRules=', pstnRules);
  return repaired;
}

/** How many came in at one place: a paste may well be shorter than what it takes the place of. */
function newCharacters(text: string, before: string): number {
  let start = 0;
  while (start < text.length && text[start] === before[start]) start += 1;
  let end = 0;
  const most = Math.min(text.length, before.length) - start;
  while (end < most && text.at(-1 - end) === before.at(-1 - end)) end += 1;
  return text.length - start - end;
}

/** "+31 (0)20 765 43 21" as a telephone dials it; any other text only loses the blanks around it. */
export const dialledNumber = (text: string, pstnRules: PstnRules): string =>
  stripTrunkZeroAfterCountryCode(cleanDialHandle(text), pstnRules);

/** Names keep their capitals and blanks while they are typed. */
export const shownSearchText = (text: string): string => (hasBlank(text) ? text : text.toLowerCase());

/** The address that was typed, or null for a name or for nothing. */
export function typedAddress(text: string, conferenceDomain: string): string | null {
  const typed = text.trim().toLowerCase();
  return typed && !hasBlank(typed) ? targetOfLink(typed, conferenceDomain) : null;
}

/** The same for the dial key, which also takes a telephone number with its blanks. */
export const enteredAddress = (text: string, conferenceDomain: string): string | null =>
  typedAddress(collapsedPhoneNumber(text) ?? text, conferenceDomain);

/** What the search text proposes as a room: also a name, which the dialog then explains. */
export const conferenceTarget = (text: string, conferenceDomain: string): string =>
  targetOfLink(text.toLowerCase(), conferenceDomain);

/** A link to a call page stands for the call's id, one to a conference for its room on the user's own server. */
function targetOfLink(text: string, conferenceDomain: string): string {
  const [scheme, , , page, target, ...more] = text.split('/');
  if (scheme !== 'https:' || target === undefined || more.length > 0) return text;
  return page === 'conference' ? `${userPart(target)}@${conferenceDomain}` : target;
}

/** With a domain, as the server wants it. */
export function getTargetUri(text: string, pstnRules: PstnRules, defaultDomain: string): string {
  const before = cleanDialHandle(text);
  const after = stripTrunkZeroAfterCountryCode(before, pstnRules);
  if (after !== before) {
    const what = '[pstn] trunk 0 after country code dropped before dialing:';
    timestampedLog(what, before, '->', after, 'pstnRules=', pstnRules);
  }
  return normalizeUri(after, defaultDomain);
}
