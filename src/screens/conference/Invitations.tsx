import type { ReactElement } from 'react';
import { type Invitation, RINGS_FOR_MS } from '../../conference/visit/Invitees';
import { CallButton } from '../call/CallButton';
import { AudioParticipant } from './AudioParticipant';
import { CornerButton } from './Moderation';
import { described } from './personNames';
import type { RoomScreen } from './RoomScreen';
import { useNow } from './useRoomNews';

/** Who was called and isn't there yet. */
export function Invitations(screen: RoomScreen): ReactElement {
  const now = useNow();
  const { invitees } = screen.visit;
  return (
    <>
      {[...invitees.invitations].map(([address, invitation]) => {
        const hasFailed = invitation.phase === 'refused' || invitation.phase === 'unanswered';
        return (
          <AudioParticipant
            key={address}
            {...described({ uri: address, displayName: '' }, screen)}
            {...invitationTexts(invitation, now)}
            buttons={
              hasFailed ? (
                <CallButton
                  icon="refresh"
                  label="Invite again"
                  size={40}
                  onPress={() => void invitees.invite([address])}
                />
              ) : null
            }
            corner={<CornerButton label="Cancel invitation" press={() => invitees.cancel(address)} />}
          />
        );
      })}
    </>
  );
}

/** In the list, a code in front makes it a failure. */
export function invitationTexts(invitation: Invitation, now: number): { status?: string; note?: string } {
  switch (invitation.phase) {
    case 'ringing': {
      const left = Math.ceil((invitation.since + RINGS_FOR_MS - now) / 1000);
      return { status: 'Invited', note: left > 0 ? `Waiting ...${Math.min(left, RINGS_FOR_MS / 1000)}` : 'Invited' };
    }
    case 'accepted':
      return { status: 'Accepted', note: 'Accepted' };
    case 'refused': {
      const why = invitation.reason || 'Failed';
      return invitation.code ? { status: `${invitation.code} ${why}` } : { note: why };
    }
    case 'unanswered':
      return { status: '408 No answer' };
  }
}
