import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { inviteInto } from '../../conference/visit/inviting';
import { type Invitation, secondsLeft } from '../../conference/visit/Invitees';
import { headcountOf, hasOwnHandUp } from '../../conference/visit/raisedHand';
import { isAtTelephone, plainAddress } from '../../conference/visit/roomPeople';
import { Icon } from '../../core/ui/Icon';
import { showThemedAlert } from '../../core/ui/themedAlert';
import type { Participant } from '../../nuvrartc/types';
import { CallButton } from '../call/CallButton';
import { AudioParticipant } from './AudioParticipant';
import { described } from './personNames';
import type { Place, RoomScreen } from './RoomScreen';
import { useNow } from './useRoomNews';

/** Hands and silence are for rooms in which not everybody can speak at once. */
export const Moderation: Place = ({ call }) => {
  if (headcountOf(call) <= 2) return null;
  const isUp = hasOwnHandUp(call);
  return (
    <>
      <CallButton
        icon={isUp ? 'hand-back-right-off' : 'hand-back-right'}
        label={isUp ? 'Lower hand' : 'Raise hand'}
        isOn={isUp}
        onPress={() => call.toggleHand()}
      />
      <CallButton icon="account-voice-off" label="Mute all participants" onPress={() => muteAll(call)} />
    </>
  );
};

const muteAll = (call: RoomScreen['call']): void =>
  showThemedAlert('Mute all participants', 'Are you sure you want to mute all participants?', [
    { text: 'Cancel', style: 'cancel' },
    { text: 'Mute all', style: 'destructive', onPress: () => call.muteAudioParticipants() },
  ]);

interface PersonProps {
  screen: RoomScreen;
  participant: Participant;
}

/** Telephones have no button of their own for this; others decide for themselves. */
export function MuteButton({ participant, screen }: PersonProps): ReactElement | null {
  const { muted, publisherId } = participant;
  if (!isAtTelephone(participant) || !publisherId) return null;
  return (
    <CallButton
      icon={muted ? 'microphone-off' : 'microphone'}
      label={muted ? 'Unmute participant' : 'Mute participant'}
      size={36}
      isOn={muted === true}
      onPress={() => screen.call.muteParticipant(publisherId, !muted)}
    />
  );
}

export function RemoveButton({ participant, screen }: PersonProps): ReactElement | null {
  const { identity, publisherId } = participant;
  const target = publisherId || identity.uri;
  if (!target) return null;
  const remove = (): void => {
    screen.call.removeParticipants([target]);
    screen.visit.chat.note(`${plainAddress(identity.uri) || target} was removed`);
  };
  const ask = (): void =>
    showThemedAlert(
      'Remove from conference?',
      `${identity.displayName?.trim() || identity.uri} will be disconnected from the conference.`,
      [
        { text: 'Cancel', style: 'cancel' },
        { text: 'Remove', style: 'destructive', onPress: remove },
      ],
    );
  return <Corner label="Remove from conference" onPress={ask} />;
}

const Corner = ({ label, onPress }: { label: string; onPress(): void }): ReactElement => (
  <Pressable role="button" aria-label={label} hitSlop={10} onPress={onPress}>
    <Icon name="close-circle" size={18} color="#9E9E9E" />
  </Pressable>
);

function statusOf(invitation: Invitation, now: number): { status?: string; note?: string } {
  switch (invitation.phase) {
    case 'ringing':
      return { note: 'Invited', status: `${secondsLeft(invitation, now)} s` };
    case 'accepted':
      return { note: 'Accepted' };
    case 'refused':
      return { status: `${invitation.code || 400} ${invitation.reason}` };
    case 'unanswered':
      return { status: '408 No answer' };
  }
}

/** Who was called into the room and is not there yet. */
export function Invitations(screen: RoomScreen): ReactElement {
  const now = useNow();
  const { call, visit } = screen;
  const cancel = (address: string, { phase }: Invitation): void => {
    if (phase === 'ringing' || phase === 'accepted') call.removeParticipants([address]);
    visit.invitees.forget(address);
  };
  return (
    <>
      {Array.from(visit.invitees.invitations, ([address, invitation]) => {
        const isOver = invitation.phase === 'refused' || invitation.phase === 'unanswered';
        return (
          <AudioParticipant
            key={address}
            {...described({ uri: address, displayName: '' }, screen)}
            {...statusOf(invitation, now)}
            buttons={
              isOver ? (
                <CallButton
                  icon="refresh"
                  label="Invite again"
                  size={36}
                  onPress={() => void inviteInto(visit, [address])}
                />
              ) : null
            }
            corner={<Corner label="Cancel invitation" onPress={() => cancel(address, invitation)} />}
          />
        );
      })}
    </>
  );
}

/** What a radio does at the moment. */
export function RadioBadge({ participant }: PersonProps): ReactElement | null {
  const state = participant.radioPtt?.state;
  if (!participant.radioPtt) return null;
  const isOnAir = state === 'transmitting';
  return (
    <View style={[styles.radio, { backgroundColor: isOnAir ? '#E53935' : '#546E7A' }]}>
      <Icon name={isOnAir ? 'radio-handheld' : 'radio'} size={13} color="white" />
    </View>
  );
}

const styles = StyleSheet.create({
  radio: { width: 20, height: 20, borderRadius: 10, alignItems: 'center', justifyContent: 'center' },
});
