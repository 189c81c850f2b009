import type { ReactElement } from 'react';
import { Pressable, StyleSheet } from 'react-native';
import { Text } from 'react-native-paper';
import { Path, Rect, Svg } from 'react-native-svg';
import { isAtTelephone } from '../../conference/visit/roomPeople';
import { useModalColors } from '../../core/ui/paperTheme';
import type { ConferenceCall, Participant, RadioPtt } from '../../nuvrartc/types';
import { phone } from '../../platform/phone';
import { PulsingView } from './PulsingView';
import type { RoomScreen } from './RoomScreen';

const isOnAir = (radio: RadioPtt | null): boolean => radio?.state === 'transmitting';
const isKeyed = (radio: RadioPtt | null): boolean => radio?.state === 'keying' || isOnAir(radio);

const radiosIn = ({ participants }: Pick<ConferenceCall, 'participants'>): Participant[] =>
  participants.filter((one) => isAtTelephone(one) && one.radioPtt && one.publisherId);

/** Keys all radios, or lets go of those that are keyed. */
export function toggleRadios(call: Pick<ConferenceCall, 'participants' | 'radioPtt'>): void {
  const radios = radiosIn(call);
  const keyed = radios.filter(({ radioPtt }) => isKeyed(radioPtt));
  const action = keyed.length > 0 ? 'release' : 'press';
  phone.sounds.vibrate(phone.device.os === 'android' ? (action === 'press' ? 30 : [0, 25, 70, 25]) : 400);
  for (const { identity, publisherId } of keyed.length > 0 ? keyed : radios) {
    console.log(`[conference] radio PTT ${action} ${identity.uri} pid=${publisherId}`);
    call.radioPtt(publisherId, action);
  }
}

/** Speaks over the radios in the room. */
export function RadioButton({ call, isLandscape }: RoomScreen): ReactElement | null {
  const { isDark } = useModalColors();
  const states = radiosIn(call).map(({ radioPtt }) => radioPtt);
  if (states.length === 0) return null;
  const onAir = states.some(isOnAir);
  const label = states.some(isKeyed) ? 'Push to Stop' : 'Push to Talk';
  const tint = isDark ? 'white' : '#444444';
  return (
    <PulsingView active={onAir}>
      <Pressable
        role="button"
        aria-label={label}
        onPress={() => toggleRadios(call)}
        style={[styles.button, isLandscape && [styles.pill, { borderColor: onAir ? '#E53935' : tint }]]}
      >
        {isLandscape ? (
          <Text numberOfLines={1} style={{ color: tint, fontSize: 13 }}>
            {label}
          </Text>
        ) : null}
        <RadioPicture size={36} color={tint} isOnAir={onAir} />
      </Pressable>
    </PulsingView>
  );
}

/** On the avatar of whoever speaks by radio. */
export function RadioBadge({ participant: { radioPtt } }: { participant: Participant }): ReactElement | null {
  const { isDark } = useModalColors();
  if (!radioPtt) return null;
  return (
    <PulsingView active={isOnAir(radioPtt)}>
      <RadioPicture size={22} color={isDark ? 'white' : '#444444'} isOnAir={isOnAir(radioPtt)} />
    </PulsingView>
  );
}

interface PictureProps {
  size: number;
  color: string;
  isOnAir: boolean;
}

/** A handheld radio; on the air it is red, and sends waves. */
function RadioPicture({ color, isOnAir: sends, size }: PictureProps): ReactElement {
  const body = sends ? '#E53935' : color;
  const details = body === 'white' ? '#333333' : 'white';
  return (
    <Svg width={size} height={size} viewBox="0 0 24 24">
      <Path d="M8.5 2v6" stroke={body} strokeWidth={2} strokeLinecap="round" />
      <Rect x={7} y={7.5} width={10} height={15} rx={2} fill={body} />
      <Rect x={9} y={9.5} width={6} height={4} rx={0.6} fill={details} />
      <Path d="M9.5 16h5M9.5 18h5M9.5 20h5" stroke={details} strokeWidth={1} strokeLinecap="round" />
      {sends ? (
        <Path
          d="M12 5.5a3 3 0 0 0 0-4M15 6.5a6 6 0 0 0 0-6M5 5.5a3 3 0 0 1 0-4M2.5 6.5a6 6 0 0 1 0-6"
          stroke={body}
          strokeWidth={1.3}
          strokeLinecap="round"
          fill="none"
        />
      ) : null}
    </Svg>
  );
}

const styles = StyleSheet.create({
  button: { minWidth: 48, minHeight: 48, alignItems: 'center', justifyContent: 'center' },
  pill: { flexDirection: 'row', gap: 8, paddingHorizontal: 14, borderWidth: 1.5, borderRadius: 24 },
});
