import type { PstnRules } from '../../accounts/serverConfiguration';
import { plainAddress } from './roomPeople';
import type { RoomVisit } from './RoomVisit';

/** As the room can reach them: numbers in the form that the gateway wants, and everybody at a domain. */
export function invitedAddress(
  typed: string,
  { defaultDomain, pstnRules }: { defaultDomain: string; pstnRules: PstnRules },
): string {
  const plain = typed.replace(/ /g, '');
  if (!plain) return '';
  const [user = '', ...domain] = plain.split('@');
  const { replaceLeadingZero, replacePlus } = pstnRules;
  const whole = replaceLeadingZero && /^0[1-9]\d*$/.test(user) ? replaceLeadingZero + user.slice(1) : user;
  const number = typeof replacePlus === 'string' && whole.startsWith('+') ? replacePlus + whole.slice(1) : whole;
  if (domain.length > 0) return `${number}@${domain.join('@')}`;
  return defaultDomain ? `${number}@${defaultDomain.trim().toLowerCase()}` : number;
}

/** Calls people into the room. A refused question for the own number invites nobody, and answers false. */
export async function inviteInto(visit: RoomVisit, typed: readonly string[]): Promise<boolean> {
  const { conference, host } = visit;
  if (typed.length === 0) return true;
  const mayCall = await host.ensurePstnCallerIdCaptured(typed).catch((error: Error) => {
    console.log('[conference] the own number is not known:', error.message);
    return true;
  });
  if (!mayCall) return false;
  const rules = { defaultDomain: host.state.defaultDomain, pstnRules: host.getEffectivePstnRules() };
  const addresses = typed.map((one) => invitedAddress(one, rules)).filter(Boolean);
  conference.inviteParticipants(addresses);
  for (const address of addresses) {
    if (plainAddress(address) === plainAddress(conference.localIdentity.uri)) continue;
    visit.chat.note(`${address} was invited`);
    visit.invitees.ring(address);
    host.saveParticipant(conference.id, visit.room, address);
    void host.updateContactOnConferenceInvite(address);
  }
  return true;
}
