import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import type { AnyCall } from '../nuvrartc/types';
import { buildVideoFeatureTokens, plainCodec } from './codecFeatures';
import { Dial } from './Dial';
import { GREEN, ORANGE, RED } from './dialGeometry';
import { fmtBits } from './figuresLine';
import { type Figures, networkFigures, type VideoFigures } from './gaugeFigures';
import { useFigures } from './useFigures';

const BANDWIDTH_MAX_BPS = 3_000_000;
const RTT_MAX_MS = 1000;
const LOSS_MAX_PCT = 30;
const BLUE = '#3498db';
const WHITE = '#ffffff';

const colorBetween = (value: number, good: number, bad: number): string =>
  value > bad ? RED : value < good ? GREEN : ORANGE;

export interface NetworkSpeedometerProps {
  call: AnyCall | null;
  /** Until the statistics name one. */
  videoCodec?: string;
  audioCodec?: string;
  showResolution?: boolean;
}

/** How fast, how late and how lossy a call's line is. It lies over pictures, which are dark. */
export function NetworkSpeedometer({
  call,
  showResolution = false,
  videoCodec = '',
}: NetworkSpeedometerProps): ReactElement {
  const figures = useFigures(call, networkFigures)?.figures ?? null;
  const { audioLoss, down, rtt, up, videoLoss } = figures ?? emptyFigures;
  const loss = videoLoss ?? audioLoss ?? 0;
  return (
    <View role="group" aria-label="Connection" style={styles.gauge}>
      <View style={styles.dials}>
        <Dial
          arcColor={colorBetween(up + down, 1_000_000, BANDWIDTH_MAX_BPS)}
          needles={[
            { value: up, max: BANDWIDTH_MAX_BPS, color: BLUE },
            { value: down, max: BANDWIDTH_MAX_BPS, color: WHITE },
          ]}
          centerLabel="Speed"
          labelColor={BLUE}
          caption={<Caption parts={[`⇡${fmtBits(up)}`, `⇣${fmtBits(down)}`]} />}
        />
        <Dial
          arcColor={colorBetween(rtt, 200, 350)}
          needles={[
            { value: rtt, max: RTT_MAX_MS, color: BLUE },
            { value: loss, max: LOSS_MAX_PCT, color: WHITE },
          ]}
          centerLabel="RTT"
          labelColor={BLUE}
          caption={<Caption parts={[`${Math.round(rtt)} ms`, loss > 1 ? `${Math.round(loss)}%` : '']} />}
        />
      </View>
      {showResolution && figures
        ? resolutionLines(figures, videoCodec).map((line) => (
            <Text key={line} style={styles.line}>
              {line}
            </Text>
          ))
        : null}
    </View>
  );
}

const emptyFigures = { up: 0, down: 0, rtt: 0, audioLoss: null, videoLoss: null };

const Caption = ({ parts: [first, second] }: { parts: [string, string] }): ReactElement => (
  <Text style={styles.caption}>
    <Text style={{ color: BLUE }}>{first}</Text>
    {second ? <Text style={{ color: WHITE }}>{` ${second}`}</Text> : null}
  </Text>
);

const sizeOf = ({ height, width }: VideoFigures): string => (width > 0 && height > 0 ? `${width}×${height}` : '—');

/** One line for both directions, unless their codecs differ. */
export function resolutionLines({ videoIn, videoOut }: Figures, fallback = ''): string[] {
  const sizes = `in ${sizeOf(videoIn)}   out ${sizeOf(videoOut)}`;
  const [codecIn, codecOut] = [videoIn, videoOut].map(({ codec }) => plainCodec(codec)) as [string, string];
  const tokensOf = (codec: string, { fps, meta }: VideoFigures): string[] => buildVideoFeatureTokens(codec, meta, fps);
  if (!codecIn || !codecOut || codecIn === codecOut) {
    const codec = codecOut || codecIn || plainCodec(fallback);
    const meta = videoOut.meta ?? videoIn.meta;
    const features = [codec, ...buildVideoFeatureTokens(codec, meta, videoIn.fps || videoOut.fps)].filter(Boolean);
    return [sizes, features.join(' · ')].filter(Boolean);
  }
  return [
    sizes,
    `⇡ ${codecOut} ${tokensOf(codecOut, videoOut).join(' · ')}`.trim(),
    `⇣ ${codecIn} ${tokensOf(codecIn, videoIn).join(' · ')}`.trim(),
  ];
}

const styles = StyleSheet.create({
  gauge: { alignItems: 'center' },
  dials: { flexDirection: 'row', gap: 10 },
  caption: { fontSize: 12, lineHeight: 16 },
  line: { color: '#d5dde5', fontSize: 11, lineHeight: 15 },
});
