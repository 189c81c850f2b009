import type { Belongings } from '../../foundation/belongings';
import type { ConferenceCall, IdentityLike } from '../../nuvrartc/types';
import type { RoomVisit } from './RoomVisit';

/** Others may mute the user, and ask them to speak. The chat says who did. */
export function obeyMuteRequests(visit: RoomVisit, conference: ConferenceCall, owned: Belongings): void {
  const turn = (muted: boolean, originator: IdentityLike | undefined): void => {
    if (visit.host.state.muted === muted) return;
    visit.host.toggleMute(conference.id, muted);
    visit.chat.note(`You were ${muted ? 'muted' : 'unmuted'} by ${originator?.uri || 'another participant'}`);
  };
  const muteAll = ({ originator }: { originator: IdentityLike | undefined }): void => {
    // Whoever mutes the room wants to speak.
    if (originator !== conference.localIdentity) turn(true, originator);
  };
  const asked = ({ muted, originator }: { muted: boolean; originator: IdentityLike | undefined }): void =>
    turn(muted, originator);
  conference.on('muteAudio', muteAll).on('muteRequest', asked);
  owned.add(() => conference.off('muteAudio', muteAll).off('muteRequest', asked));
}
