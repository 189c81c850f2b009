import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { nameOf } from '../../conference/visit/arrivals';
import { isCrowd } from '../../conference/visit/headcount';
import { hasHandUp } from '../../conference/visit/raisedHands';
import { isAtTelephone, plainAddress } from '../../conference/visit/roomPeople';
import { Icon } from '../../core/ui/Icon';
import { useModalColors } from '../../core/ui/paperTheme';
import { showThemedAlert } from '../../core/ui/themedAlert';
import { TouchMargin } from '../../core/ui/TouchMargin';
import { timestampedLog } from '../../foundation/log';
import type { Participant } from '../../nuvrartc/types';
import { CallButton } from '../call/CallButton';
import { buttonSize } from './controls';
import { described } from './personNames';
import { PulsingView } from './PulsingView';
import type { RoomScreen } from './RoomScreen';

/** What keeps order among many: raising a hand, and muting everybody. */
export function Moderation(screen: RoomScreen): ReactElement | null {
  const { call } = screen;
  if (!isCrowd(call)) return null;
  const isUp = hasHandUp(call, call.id);
  const size = buttonSize(screen);
  return (
    <>
      <CallButton
        icon="hand-back-right-outline"
        filling={isUp ? 'hand-back-right' : null}
        label={isUp ? 'Lower hand' : 'Raise hand'}
        isOn={isUp}
        size={size}
        onPress={() => call.toggleHand()}
      />
      <View>
        <CallButton icon="microphone-off" label="Mute all participants" size={size} onPress={() => muteAll(screen)} />
        <Text aria-hidden style={styles.all}>
          All
        </Text>
      </View>
    </>
  );
}

const muteAll = ({ call }: RoomScreen): void =>
  showThemedAlert('Mute all participants', 'Are you sure you want to mute all participants?', [
    { text: 'Cancel', style: 'cancel' },
    { text: 'Mute all', style: 'destructive', onPress: () => call.muteAudioParticipants() },
  ]);

interface PersonProps {
  screen: RoomScreen;
  participant: Participant;
}

/** Telephones are muted and unmuted from here; all others say with it that they are muted. */
export function Microphone({ participant, screen }: PersonProps): ReactElement | null {
  const { isDark } = useModalColors();
  const { muted, publisherId } = participant;
  const color = muted && isDark ? '#E57373' : isDark ? 'white' : '#444444';
  const icon = (
    <PulsingView active={muted === true}>
      <Icon name={muted ? 'microphone-off' : 'microphone'} size={24} color={color} />
    </PulsingView>
  );
  if (!isAtTelephone(participant)) return muted ? <View aria-label="Muted">{icon}</View> : null;
  return (
    <Pressable
      role="button"
      aria-label={muted ? 'Unmute' : 'Mute'}
      style={styles.microphone}
      onPress={() => {
        timestampedLog('[conference] muteParticipant pid=', publisherId, 'muted=', !muted);
        screen.call.muteParticipant(publisherId, !muted);
      }}
    >
      <TouchMargin by={8} />
      {icon}
    </Pressable>
  );
}

/** Sends somebody away, once the user is sure. */
export const RemoveControl = ({ participant, screen }: PersonProps): ReactElement => (
  <CornerButton label="Remove from conference" press={() => askToRemove(participant, screen)} />
);

export const CornerButton = ({ label, press }: { label: string; press(): void }): ReactElement => (
  <Pressable
    role="button"
    aria-label={label}
    onPress={press}
    style={({ pressed }) => [styles.corner, pressed && styles.pressed]}
  >
    <TouchMargin by={10} />
    <Icon name="close" size={12} color="white" />
  </Pressable>
);

function askToRemove(participant: Participant, screen: RoomScreen): void {
  const { identity, publisherId } = participant;
  const { call, visit } = screen;
  const address = plainAddress(identity.uri);
  const target = publisherId || address;
  if (!target) return;
  const remove = (): void => {
    call.removeParticipants([target]);
    visit.chat.note(`${address ? nameOf(participant) : target} was removed`);
  };
  const { name } = described(identity, screen); // as in the list
  showThemedAlert('Remove from conference?', `${name} will be disconnected from the conference.`, [
    { text: 'Cancel', style: 'cancel' },
    { text: 'Remove', style: 'destructive', onPress: remove },
  ]);
}

const styles = StyleSheet.create({
  all: {
    position: 'absolute',
    left: -4,
    bottom: -2,
    paddingHorizontal: 5,
    borderRadius: 7,
    overflow: 'hidden',
    color: 'white',
    fontSize: 10,
    lineHeight: 14,
    fontWeight: 'bold',
    letterSpacing: 0,
    backgroundColor: '#555555',
    pointerEvents: 'none',
  },
  microphone: { width: 36, height: 36, alignItems: 'center', justifyContent: 'center' },
  corner: {
    width: 18,
    height: 18,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 9,
    backgroundColor: 'rgba(0, 0, 0, 0.4)',
  },
  pressed: { opacity: 0.6 },
});
