import type { Belongings } from '../../foundation/belongings';
import type { ConferenceCall, IdentityLike } from '../../nuvrartc/types';
import { plainAddress } from './roomPeople';
import type { RoomVisit } from './RoomVisit';

/** Others may mute the user, and ask them to speak, whatever they look at. */
export function obeyMuteRequests(visit: RoomVisit, conference: ConferenceCall, owned: Belongings): void {
  const mute = (isMuted: boolean, by: IdentityLike | undefined): void => {
    const { state } = visit.host;
    if (state.muted === isMuted) return;
    visit.host.toggleMute(conference.id, isMuted);
    visit.chat.note(
      `You were ${isMuted ? 'muted' : 'unmuted'} by ${by?.uri ? plainAddress(by.uri) : 'another participant'}`,
    );
  };
  const everybody = ({ originator }: { originator: IdentityLike | undefined }): void => {
    // Whoever mutes everybody goes on speaking.
    const isOwn = originator && plainAddress(originator.uri) === plainAddress(conference.localIdentity.uri);
    if (!isOwn) mute(true, originator);
  };
  const asked = ({ muted, originator }: { muted: boolean; originator: IdentityLike | undefined }): void =>
    mute(muted, originator);
  conference.on('muteAudio', everybody).on('muteRequest', asked);
  owned.add(() => conference.off('muteAudio', everybody).off('muteRequest', asked));
}
