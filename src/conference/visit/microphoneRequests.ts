import type { Belongings } from '../../foundation/belongings';
import type { ConferenceCall, IdentityLike } from '../../nuvrartc/types';
import type { RoomVisit } from './RoomVisit';

type Originator = IdentityLike | undefined;

const by = (originator: Originator): string => `by ${originator?.uri || 'another participant'}`;

/** Others may mute the user, but only ask them to speak: nobody opens somebody else's microphone. The chat says who did. */
export function obeyMuteRequests(visit: RoomVisit, conference: ConferenceCall, owned: Belongings): void {
  const { chat, host } = visit;
  const mute = (originator: Originator): void => {
    if (host._isCallMuted(conference.id)) return;
    host.toggleMute(conference.id, true);
    chat.note(`You were muted ${by(originator)}`);
  };
  const askToSpeak = (originator: Originator): void => {
    if (!host._isCallMuted(conference.id) || visit.isAskedToSpeak) return;
    visit.isAskedToSpeak = true;
    chat.note(`You were asked to speak ${by(originator)}`);
  };
  const muteAll = ({ originator }: { originator: Originator }): void => {
    // Whoever mutes the room wants to speak.
    if (originator !== conference.localIdentity) mute(originator);
  };
  const requested = ({ muted, originator }: { muted: boolean; originator: Originator }): void =>
    muted ? mute(originator) : askToSpeak(originator);
  conference.on('muteAudio', muteAll).on('muteRequest', requested);
  owned.add(() => conference.off('muteAudio', muteAll).off('muteRequest', requested));
}
