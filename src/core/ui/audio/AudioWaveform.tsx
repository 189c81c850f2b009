import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { downsample, fillHeight } from './waveformBars';

/** 0 to 255; `l` is this side, `r` the other one. */
export interface Peaks {
  l: readonly number[];
  r: readonly number[];
}

export interface AudioWaveformProps {
  peaks?: Peaks | null | undefined;
  /** Percent that has been played. */
  progress?: number;
  width: number;
  height?: number;
  barCount?: number;
  gap?: number;
  /** Without it, both stand mirrored on a common line. */
  channel?: 'l' | 'r';
  label?: string;
  labelColor?: string;
  playedColor?: string;
  unplayedColor?: string;
}

export function AudioWaveform({
  peaks,
  progress = 0,
  width,
  height = 36,
  barCount = 60,
  gap = 1,
  channel,
  label,
  labelColor = 'rgba(255,255,255,0.55)',
  playedColor = 'orange',
  unplayedColor = 'rgba(255, 255, 255, 0.35)',
}: AudioWaveformProps): ReactElement {
  if (!Array.isArray(peaks?.l) || !Array.isArray(peaks.r) || !peaks[channel ?? 'l'].length) {
    return (
      <View style={[styles.flat, { width, height }]}>
        <View style={{ height: 1, backgroundColor: unplayedColor }} />
      </View>
    );
  }
  const played = (Math.min(100, Math.max(0, progress)) / 100) * barCount;
  const colorOf = (bar: number): string => (bar < played ? playedColor : unplayedColor);
  const heightsOf = (side: 'l' | 'r', full: number): number[] =>
    fillHeight(downsample(peaks[side], barCount)).map((share) => Math.min(full, Math.max(1, share * full)));

  if (channel) {
    return (
      <View style={{ width }}>
        <View style={[styles.bars, { height }]}>
          {heightsOf(channel, height).map((high, bar) => (
            <View
              key={bar}
              style={[
                styles.bar,
                styles.up,
                { height: high, marginHorizontal: gap / 2, backgroundColor: colorOf(bar) },
              ]}
            />
          ))}
        </View>
        {label ? <Text style={[styles.label, { color: labelColor }]}>{label}</Text> : null}
      </View>
    );
  }
  const half = (height - 1) / 2;
  const [upper, lower] = [heightsOf('r', half), heightsOf('l', half)];
  return (
    <View style={[styles.bars, { width, height }]}>
      {upper.map((high, bar) => (
        <View key={bar} style={[styles.bar, { height, marginHorizontal: gap / 2 }]}>
          <View style={[styles.upperHalf, { height: half }]}>
            <View style={[styles.up, { height: high, backgroundColor: colorOf(bar) }]} />
          </View>
          <View style={[styles.down, { height: lower[bar]!, backgroundColor: colorOf(bar) }]} />
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  flat: { justifyContent: 'center' },
  bars: { flexDirection: 'row', alignItems: 'flex-end' },
  bar: { flex: 1 },
  upperHalf: { justifyContent: 'flex-end', marginBottom: 1 },
  up: { borderTopLeftRadius: 1, borderTopRightRadius: 1 },
  down: { borderBottomLeftRadius: 1, borderBottomRightRadius: 1 },
  label: {
    marginTop: 2,
    fontSize: 9,
    lineHeight: 12,
    letterSpacing: 0.4,
    textAlign: 'center',
    textTransform: 'uppercase',
  },
});
