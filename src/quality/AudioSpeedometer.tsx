import type { ReactElement } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Circle, Path, Svg, Text as SvgText } from 'react-native-svg';
import type { AnyCall } from '../nuvrartc/types';
import { buildFeatureTokens, plainCodec } from './codecFeatures';
import { ConnectingClock } from './ConnectingClock';
import { angleOf, arcPath, bandColors } from './dialGeometry';
import { NeedleLine } from './NeedleLine';
import { audioFigures, type Figures } from './gaugeFigures';
import { gaugeColors } from './gaugeColors';
import { useFigures } from './useFigures';

const RTT_MAX_MS = 500;
const CENTRE = { x: 81, y: 81 };
const LEAST_HEIGHT = 111;
/** In letters: more would touch the ring. */
const LONG_LABEL = 8;

interface LossProfile {
  good: number;
  mid: number;
  max: number;
}
const patient: LossProfile = { good: 10, mid: 20, max: 30 };
/** Older codecs hide no gaps. */
const strict: LossProfile = { good: 2, mid: 10, max: 30 };

export function lossProfileFor(codec: string): LossProfile {
  const [name = ''] = plainCodec(codec).split('/');
  return ['PCMA', 'PCMU', 'G722'].includes(name.toUpperCase()) ? strict : patient;
}

const bandOf = (value: number, good: number, bad: number): 0 | 1 | 2 => (value < good ? 0 : value > bad ? 2 : 1);

/** The worse of delay and losses. */
export function ringColorFor({ audioCodec, loss, rtt }: Pick<Figures, 'audioCodec' | 'loss' | 'rtt'>): string {
  const { good, mid } = lossProfileFor(audioCodec);
  return bandColors[Math.max(bandOf(rtt, RTT_MAX_MS / 3, (2 * RTT_MAX_MS) / 3), bandOf(loss, good, mid))]!;
}

export function formatBps(rate: number): string {
  if (!(rate > 0)) return '0 kbps';
  return rate < 1_000_000 ? `${Math.round(rate / 1000)} kbps` : `${(rate / 1_000_000).toFixed(1)} Mbps`;
}

export interface AudioSpeedometerProps {
  call: AnyCall | null;
  audioCodec?: string;
  /** An outgoing call is on its way. */
  connecting?: boolean;
  awaitingStart?: boolean;
  /** It has ended. */
  spinFrozen?: boolean;
  reconnectingCall?: boolean;
  hasCall?: boolean;
}

/** A clock while the other side is called, then a gauge that tells a good line from a bad one at a glance. */
export function AudioSpeedometer(props: AudioSpeedometerProps): ReactElement {
  const { awaitingStart = false, call, connecting = false, hasCall = false, reconnectingCall = false } = props;
  const known = useFigures(call, audioFigures);
  if (reconnectingCall)
    return (
      <View style={styles.slot}>
        <ActivityIndicator size="large" color="#e74c3c" />
      </View>
    );
  if (connecting || awaitingStart)
    return (
      <View style={styles.slot}>
        <ConnectingClock
          awaitsStart={awaitingStart}
          isFrozen={props.spinFrozen ?? false}
          isRinging={['ringing', 'proceeding', 'accepted'].includes(call?.state ?? '')}
          hasCall={hasCall}
        />
      </View>
    );
  if (!known?.figures.hasData) return <View style={styles.slot} />;
  const { figures, of } = known;
  const audioCodec = figures.audioCodec || props.audioCodec || '';
  return (
    <Pressable role="button" aria-label="Connection quality" style={styles.slot} onPress={() => of.toggleDial()}>
      <Gauge figures={{ ...figures, audioCodec }} mode={of.dialMode} />
    </Pressable>
  );
}

function Gauge({ figures, mode }: { figures: Figures; mode: 'rtt' | 'speed' }): ReactElement {
  const { audioCodec, audioMeta, down, hasVideo, loss, rtt, up, videoIn, videoOut } = figures;
  const colors = gaugeColors();
  const isSpeed = mode === 'speed';
  const { max } = lossProfileFor(audioCodec);
  const fastest = hasVideo ? 3_000_000 : 120_000;
  const needles = isSpeed
    ? [
        { angle: angleOf(down, fastest), color: colors.down },
        { angle: angleOf(up, fastest), color: colors.up },
      ]
    : [
        { angle: angleOf(rtt, RTT_MAX_MS), color: colors.main },
        ...(loss >= 1 ? [{ angle: angleOf(loss, max), color: colors.text }] : []),
      ];
  const videoCodec = hasVideo ? plainCodec(videoIn.codec || videoOut.codec).toUpperCase() : '';
  const label = [plainCodec(audioCodec).toUpperCase(), videoCodec].filter(Boolean).join(' / ');
  const lossText = loss > 1 ? `${Math.round(loss)}% loss` : '';
  return (
    <>
      <Svg width={162} height={99}>
        <Path
          d={arcPath(0, 180, 63, CENTRE)}
          stroke={isSpeed ? '#888888' : ringColorFor(figures)}
          strokeWidth={3}
          strokeLinecap="round"
          fill="none"
        />
        <SvgText
          fontFamily="sans-serif"
          x={81}
          y={46.35}
          fontSize={label.length > LONG_LABEL ? 12 : 14}
          fontWeight="bold"
          textAnchor="middle"
          fill={colors.text}
        >
          {label}
        </SvgText>
        <SvgText fontFamily="sans-serif" x={81} y={61.35} fontSize={12} textAnchor="middle" fill={colors.quiet}>
          {buildFeatureTokens(audioMeta).join(' · ')}
        </SvgText>
        {needles.map(({ angle, color }, place) => (
          <NeedleLine key={place} angle={angle} length={61} centre={CENTRE} color={color} width={2.6} />
        ))}
        <Circle cx={CENTRE.x} cy={CENTRE.y} r={3.6} fill={colors.text} />
      </Svg>
      <Text style={styles.line}>
        <Text style={[styles.bold, { color: isSpeed ? colors.up : colors.main }]}>
          {isSpeed ? `↑ ${formatBps(up)}` : `${Math.round(rtt)} ms`}
        </Text>
        <Text style={[styles.bold, { color: isSpeed ? colors.down : colors.text }]}>
          {isSpeed ? `   ↓ ${formatBps(down)}` : lossText && `   ${lossText}`}
        </Text>
      </Text>
    </>
  );
}

const styles = StyleSheet.create({
  slot: { minHeight: LEAST_HEIGHT + 20, alignItems: 'center', justifyContent: 'center' },
  line: { fontSize: 14, lineHeight: 20 },
  bold: { fontWeight: 'bold' },
});
