import type { ReactElement } from 'react';
import { callingNumber } from '../../../calls/callerRules';
import { CallButton } from '../CallButton';
import type { CallScreenProps } from '../CallScreenProps';
import type { RoomInvitation } from '../conferenceRequest';

/** Only people whose phones know what to do with it. */
export function canInvite({ callContact, remoteUri }: Pick<CallScreenProps, 'callContact' | 'remoteUri'>): boolean {
  if (!callContact?.publicKey || callingNumber(remoteUri)) return false;
  return !callContact.tags.includes('test') && !callContact.tags.includes('conference');
}

/** Others can join the call. */
export const InviteButton = ({ invitation, size }: { invitation: RoomInvitation; size: number }): ReactElement => (
  <CallButton
    icon="account-plus"
    label="Escalate to conference"
    size={size}
    isDisabled={invitation.isPending}
    onPress={() => invitation.setOpen(true)}
  />
);
