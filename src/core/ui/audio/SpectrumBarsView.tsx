import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { G, Line, Rect, Svg, Text as SvgText } from 'react-native-svg';
import { BANDS, type BandFrame } from '../../../foundation/spectrumRecord';
import { levelColor, useScaleColors } from './levelColors';

const GAP = 2;
const SCALE_HEIGHT = 14;
const MARKED_KHZ: readonly number[] = [1, 2, 4, 8, 12, 16];

export interface SpectrumBarsViewProps {
  /** Decibels below full scale. */
  bands?: BandFrame | null;
  /** Hz. */
  fLow?: number;
  fHigh?: number;
  ticksKHz?: readonly number[];
  width?: number;
  height?: number;
  label?: string;
  showScale?: boolean;
}

/** Empty at -90 dB, full at -20 dB. */
export const shareOfLevel = (level: number | undefined): number =>
  Number.isFinite(level) ? Math.min(1, Math.max(0, (level! + 90) / 70)) : 0;

/** The bands divide their range into steps of equal frequency ratio. */
export function bandOf(kHz: number, fLow: number, fHigh: number): number {
  const band = Math.floor((Math.log((kHz * 1000) / fLow) / Math.log(fHigh / fLow)) * BANDS + 1e-9);
  return Math.min(BANDS - 1, Math.max(0, band));
}

export function SpectrumBarsView({
  bands,
  fLow = 1000,
  fHigh = 16000,
  ticksKHz = MARKED_KHZ,
  width = 240,
  height = 70,
  label = 'Spectrum',
  showScale = true,
}: SpectrumBarsViewProps): ReactElement {
  const { baseline, tick, text } = useScaleColors();
  const barWidth = (width - (BANDS - 1) * GAP) / BANDS;
  return (
    <View style={{ width }}>
      <Svg width={width} height={height + (showScale ? SCALE_HEIGHT : 0)}>
        {Array.from({ length: BANDS }, (_, band) => {
          const share = shareOfLevel(bands?.[band]);
          const high = Math.max(1, share * (height - 2));
          const x = band * (barWidth + GAP);
          return (
            <Rect key={band} x={x} y={height - high} width={barWidth} height={high} rx={1} fill={levelColor(share)} />
          );
        })}
        <Line x1={0} x2={width} y1={height - 0.5} y2={height - 0.5} stroke={baseline} strokeWidth={1} />
        {showScale &&
          ticksKHz.map((kHz) => {
            const x = bandOf(kHz, fLow, fHigh) * (barWidth + GAP) + barWidth / 2;
            return (
              <G key={kHz}>
                <Line x1={x} x2={x} y1={height} y2={height + 3} stroke={tick} strokeWidth={1} />
                <SvgText fontFamily="sans-serif" x={x} y={height + 12} fontSize={8} fill={text} textAnchor="middle">
                  {kHz}
                </SvgText>
              </G>
            );
          })}
      </Svg>
      <View style={styles.captions}>
        <Text style={[styles.caption, { color: text }]}>{label}</Text>
        <Text style={[styles.caption, { color: text }]}>kHz</Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  captions: { flexDirection: 'row', justifyContent: 'space-between' },
  caption: { fontSize: 9, lineHeight: 12 },
});
