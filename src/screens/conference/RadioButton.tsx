import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../core/ui/Icon';
import type { ConferenceCall, Participant } from '../../nuvrartc/types';
import { phone } from '../../platform/phone';
import { PulsingView } from './PulsingView';
import type { RoomScreen } from './RoomScreen';

const isKeyed = ({ radioPtt }: Participant): boolean =>
  radioPtt?.state === 'keying' || radioPtt?.state === 'transmitting';

export const radiosIn = ({ participants }: Pick<ConferenceCall, 'participants'>): Participant[] =>
  participants.filter(({ publisherId, radioPtt, type }) => type === 'sip' && radioPtt && publisherId);

/** Keys all radios of the room, or releases those that are keyed. */
export function toggleRadios(call: Pick<ConferenceCall, 'participants' | 'radioPtt'>): void {
  const radios = radiosIn(call);
  const keyed = radios.filter(isKeyed);
  const action = keyed.length > 0 ? 'release' : 'press';
  phone.sounds.vibrate(action === 'press' ? [0, 30] : [0, 25, 70, 25]);
  for (const { identity, publisherId } of keyed.length > 0 ? keyed : radios) {
    console.log(`[ConferenceBox] radio PTT ${action} ${identity.uri} pid=${publisherId}`);
    call.radioPtt(publisherId, action);
  }
}

/** Its face follows what the room says of the radios, not the finger. */
export function RadioButton({ call, isLandscape }: RoomScreen): ReactElement | null {
  const radios = radiosIn(call);
  if (radios.length === 0) return null;
  const isOnAir = radios.some(({ radioPtt }) => radioPtt?.state === 'transmitting');
  const label = radios.some(isKeyed) ? 'Push to Stop' : 'Push to Talk';
  return (
    <Pressable role="button" aria-label={label} onPress={() => toggleRadios(call)}>
      <View style={[styles.button, isLandscape && styles.pill, { backgroundColor: isOnAir ? '#E53935' : '#37474F' }]}>
        {isLandscape ? (
          <Text numberOfLines={1} style={styles.label}>
            {label}
          </Text>
        ) : null}
        <PulsingView active={isOnAir}>
          <Icon name="radio-handheld" size={26} color="white" />
        </PulsingView>
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { width: 48, height: 48, borderRadius: 24, alignItems: 'center', justifyContent: 'center' },
  pill: { width: 'auto', flexDirection: 'row', gap: 8, paddingHorizontal: 16 },
  label: { color: 'white', fontSize: 13, lineHeight: 18 },
});
