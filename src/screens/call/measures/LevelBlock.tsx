import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text, useTheme } from 'react-native-paper';
import { VuMeter } from '../../../core/ui/audio/VuMeter';
import { Icon } from '../../../core/ui/Icon';
import { useWindowSize } from '../../../core/ui/screen';
import { TouchMargin } from '../../../core/ui/TouchMargin';
import { getActiveInputDevice } from '../../../foundation/audioDeviceNames';
import { AudioSpeedometer } from '../../../quality/AudioSpeedometer';
import { SpectrumBars } from '../../../quality/SpectrumBars';
import { TrafficStats } from '../../../quality/TrafficStats';
import type { AudioCallView } from '../audio/AudioCallView';
import { useMeasure } from './useCallMeasures';

/** Has room for low charts only. */
const LOW_WINDOW = 800;

/** Somebody has been heard, and can be. */
const useIsLive = ({ measures, reconnectingCall, state }: AudioCallView): boolean =>
  useMeasure(measures, ({ isHeard }) => isHeard) && state === 'established' && !reconnectingCall;

/** How loud both sides are; a tap shows what the line does to them, and then what they sound like. */
export function LevelBlock(view: AudioCallView): ReactElement | null {
  const isLive = useIsLive(view);
  const samples = useMeasure(view.measures, (all) => all.samples);
  const { colors } = useTheme();
  const { height } = useWindowSize();
  if (!isLive) return null;
  const { levelChart: name, showNextLevelChart } = view.charts;
  return (
    <Pressable role="button" aria-label={`Show next after ${name}`} style={styles.block} onPress={showNextLevelChart}>
      {name === 'Levels' ? (
        <>
          <Meter {...view} of="remoteLevel" />
          <Meter {...view} of="localLevel" />
          <Microphone {...view} />
        </>
      ) : null}
      {name === 'Loss / RTT' ? <TrafficStats data={samples} isFolded={view.isFolded || height < LOW_WINDOW} /> : null}
      {name === 'Spectrum' ? (
        <SpectrumBars call={view.call} codec={samples.at(-1)?.audioCodec ?? ''} width={220} height={64} />
      ) : null}
      <Text style={[styles.caption, { color: colors.onSurfaceVariant }]}>{`${name}  ›`}</Text>
    </Pressable>
  );
}

const Meter = ({ measures, of }: AudioCallView & { of: 'remoteLevel' | 'localLevel' }): ReactElement => (
  <VuMeter
    name={of === 'localLevel' ? 'Your level' : 'Level of the other side'}
    level={useMeasure(measures, (all) => all[of])}
  />
);

function Microphone({ audioInputs, selectedAudioDevice }: AudioCallView): ReactElement {
  const { colors } = useTheme();
  const { icon, name } = getActiveInputDevice(selectedAudioDevice ?? '', audioInputs);
  return (
    <View style={styles.microphone}>
      <Icon name={icon} size={16} color={colors.onSurfaceVariant} />
      <Text numberOfLines={1} style={[styles.caption, { color: colors.onSurfaceVariant }]}>
        {name}
      </Text>
    </View>
  );
}

/** A clock until somebody is heard, then how good the connection is. */
export function GaugeSlot(view: AudioCallView): ReactElement {
  const { awaitingUserCallStart, call, reconnectingCall, state } = view;
  const isLive = useIsLive(view);
  const isIncoming = call?.direction === 'incoming';
  return (
    <>
      <AudioSpeedometer
        call={call}
        connecting={!isLive && !isIncoming && !reconnectingCall}
        awaitingStart={awaitingUserCallStart}
        spinFrozen={state === 'terminated'}
        reconnectingCall={reconnectingCall}
        hasCall={call !== null}
      />
      <RemoteClient {...view} />
    </>
  );
}

/** With which app the other side talks. */
function RemoteClient({ reconnectingCall, remoteUserAgent, state }: AudioCallView): ReactElement | null {
  const { colors } = useTheme();
  if (!remoteUserAgent || state !== 'established' || reconnectingCall) return null;
  return (
    <Text numberOfLines={2} style={[styles.caption, { color: colors.onSurfaceVariant }]}>
      {remoteUserAgent}
    </Text>
  );
}

/** Where there is room, a tap under the gauge puts the chart in its place. */
export function GaugeOrTraffic(view: AudioCallView): ReactElement {
  const isLive = useIsLive(view);
  const samples = useMeasure(view.measures, (all) => all.samples);
  const { colors } = useTheme();
  const { hasTraffic, toggleTraffic } = view.charts;
  if (!isLive) return <GaugeSlot {...view} />;
  return (
    <>
      {hasTraffic ? null : <GaugeSlot {...view} />}
      <Pressable role="button" aria-label="Swap gauge and chart" onPress={toggleTraffic}>
        <TouchMargin by={10} />
        {hasTraffic ? <TrafficStats data={samples} /> : null}
        <Text style={[styles.caption, { color: colors.onSurfaceVariant }]}>
          {hasTraffic ? 'Loss / RTT  ›' : 'Gauge  ›'}
        </Text>
      </Pressable>
    </>
  );
}

const styles = StyleSheet.create({
  block: { width: 260, maxWidth: '100%', alignItems: 'center', gap: 4, paddingVertical: 6 },
  caption: { fontSize: 12, lineHeight: 17, textAlign: 'center' },
  microphone: { flexDirection: 'row', alignItems: 'center', gap: 6 },
});
