import type { Belongings } from '../../foundation/belongings';
import type { ConferenceCall, IdentityLike } from '../../nuvrartc/types';
import type { RoomVisit } from './RoomVisit';

/** Others may mute the user, and ask them to speak, but nobody opens somebody else's microphone. The chat says who did. */
export function obeyMuteRequests(visit: RoomVisit, conference: ConferenceCall, owned: Belongings): void {
  const note = (what: string, originator: IdentityLike | undefined): void =>
    visit.chat.note(`You were ${what} by ${originator?.uri || 'another participant'}`);
  const mute = (originator: IdentityLike | undefined): void => {
    if (visit.host.state.muted) return;
    visit.host.toggleMute(conference.id, true);
    note('muted', originator);
  };
  const muteAll = ({ originator }: { originator: IdentityLike | undefined }): void => {
    // Whoever mutes the room wants to speak.
    if (originator !== conference.localIdentity) mute(originator);
  };
  const asked = ({ muted, originator }: { muted: boolean; originator: IdentityLike | undefined }): void => {
    if (muted) return mute(originator);
    if (!visit.host.state.muted || visit.isAskedToSpeak) return;
    visit.isAskedToSpeak = true;
    note('asked to speak', originator);
  };
  conference.on('muteAudio', muteAll).on('muteRequest', asked);
  owned.add(() => conference.off('muteAudio', muteAll).off('muteRequest', asked));
}
