import type { Belongings } from '../../foundation/belongings';
import { timestampedLog } from '../../foundation/log';
import type { ConferenceCall, Participant } from '../../nuvrartc/types';
import type { RoomVisit } from './RoomVisit';
import { isAtTelephone, isBridge, isGuest, plainAddress } from './roomPeople';
import { withEach } from './withEach';

const UNMUTE_AFTER_MS = 1000;

/** Notes who comes and goes, in the room's chat and for the call history. */
export function followArrivals(visit: RoomVisit, conference: ConferenceCall, owned: Belongings): void {
  const remember = (address: string): void => {
    if (plainAddress(address) !== plainAddress(conference.localIdentity.uri))
      visit.host.saveParticipant(conference.id, visit.room, address);
  };
  withEach(conference, owned, (participant, hasJustCome) => {
    const { id, identity } = participant;
    visit.joinedAt.set(id, Date.now());
    visit.invitees.arrived(identity.uri);
    const isPerson = !isBridge(participant);
    // Nobody could invite guests again, and telephones are invited by their numbers.
    if (isPerson && !isGuest(identity.uri) && !isAtTelephone(participant)) remember(identity.uri);
    if (hasJustCome && isPerson) visit.chat.note(`${nameOf(participant)} joined`);
    if (hasJustCome && isAtTelephone(participant))
      owned.after(UNMUTE_AFTER_MS, () => unmute(visit, conference, participant));
    visit.tellChanged();
  });
  const left = (participant: Participant): void => {
    visit.joinedAt.delete(participant.id);
    if (!isBridge(participant)) visit.chat.note(`${nameOf(participant)} left`);
    visit.tellChanged();
  };
  conference.on('participantLeft', left);
  owned.add(() => conference.off('participantLeft', left));
}

/** In the chat of the room. */
export const nameOf = ({ identity: { uri } }: Participant): string =>
  isGuest(uri) ? 'An anonymous guest' : uri.replace(/^sip:/i, '');

/** Telephones come in muted, and few people at one know the keys that would change it. */
function unmute(visit: RoomVisit, conference: ConferenceCall, participant: Participant): void {
  const { identity, muted, publisherId } = participant;
  if (!publisherId || !muted || !conference.participants.includes(participant)) return;
  timestampedLog('[conference] [auto-unmute] sending unmute for', identity.uri, 'pid=', publisherId);
  conference.muteParticipant(publisherId, false);
  visit.chat.note(`Auto-unmuted ${identity.uri}`);
}
