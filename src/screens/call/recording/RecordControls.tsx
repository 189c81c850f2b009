import { type ReactElement, useEffect, useState } from 'react';
import { Animated, Easing, Pressable, StyleSheet, View } from 'react-native';
import { Text, useTheme } from 'react-native-paper';
import { CallRecordingDisclosureModal } from '../../../calls/history/CallRecordingDisclosureModal';
import type { AudioCallView } from '../audio/AudioCallView';
import type { RecordingControl } from './useCallRecording';

type Phase = RecordingControl['phase'];
const texts: Record<Phase, string> = { idle: 'Record call', armed: 'Will record', recording: 'Recording' };
const colors = { armed: '#E67E22', recording: '#D32F2F' };
/** Behind white letters, seen on a light ground and on a dark one. */
const idleColors = { day: '#1F2A3799', night: '#FFFFFF38' };

/** Seen at arm's length: whoever records must not forget it. */
export function RecordPill({ recording, routesOpen, state }: AudioCallView): ReactElement | null {
  const { phase, toggle } = recording;
  const opacity = usePulse(phase === 'recording');
  const { dark } = useTheme();
  const backgroundColor = phase === 'idle' ? idleColors[dark ? 'night' : 'day'] : colors[phase];
  if (routesOpen || state === 'terminated') return null;
  return (
    <Pressable role="button" aria-label={texts[phase]} aria-pressed={phase !== 'idle'} onPress={toggle}>
      <Animated.View style={[styles.pill, { backgroundColor, opacity }]}>
        <View style={[styles.dot, { backgroundColor: phase === 'idle' ? '#D32F2F' : '#FFFFFF' }]} />
        <Text style={styles.text}>{texts[phase]}</Text>
      </Animated.View>
    </Pressable>
  );
}

/** Among the round buttons, where there is no room for the pill. */
export function RecordButton({ recording: { phase, toggle } }: AudioCallView): ReactElement {
  return (
    <Pressable
      role="button"
      aria-label={texts[phase]}
      aria-pressed={phase !== 'idle'}
      onPress={toggle}
      style={[styles.button, phase === 'recording' && styles.ring]}
    >
      <View style={[styles.buttonDot, { backgroundColor: phase === 'armed' ? colors.armed : colors.recording }]} />
    </Pressable>
  );
}

export const RecordingConsent = ({ recording }: AudioCallView): ReactElement => (
  <CallRecordingDisclosureModal
    show={recording.question !== null}
    onContinue={recording.agree}
    onCancel={recording.decline}
  />
);

function usePulse(isOn: boolean): Animated.Value {
  const [opacity] = useState(() => new Animated.Value(1));
  useEffect(() => {
    if (!isOn) return;
    const to = (toValue: number): Animated.CompositeAnimation =>
      Animated.timing(opacity, { toValue, duration: 600, easing: Easing.inOut(Easing.ease), useNativeDriver: false });
    const loop = Animated.loop(Animated.sequence([to(0.4), to(1)]));
    loop.start();
    return () => {
      loop.stop();
      opacity.setValue(1);
    };
  }, [isOn, opacity]);
  return opacity;
}

const styles = StyleSheet.create({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    minHeight: 40,
    paddingHorizontal: 18,
    borderRadius: 20,
  },
  dot: { width: 12, height: 12, borderRadius: 6 },
  text: { color: '#FFFFFF', fontWeight: 'bold', fontSize: 16 },
  button: {
    width: 48,
    height: 48,
    borderRadius: 24,
    backgroundColor: '#FFFFFF',
    alignItems: 'center',
    justifyContent: 'center',
  },
  ring: { borderWidth: 2, borderColor: '#FFFFFF', backgroundColor: '#5A1A1A' },
  buttonDot: { width: 20, height: 20, borderRadius: 10 },
});
