/*
 * Draws latency and packet loss as two small bar charts with captions. trafficFigures reduces the
 * samples to two series and two levels; the levels choose colours and text, while BarChart scales
 * a series to its own highest value.
 */
import { memo, type ReactElement, type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { darkMode } from '../core/ui/darkMode';
import { GREEN, ORANGE, RED } from './dialGeometry';
import { gaugeColors } from './gaugeColors';
import { trafficFigures, type TrafficSample } from './trafficFigures';

const WIDTH = 170;

export interface TrafficStatsProps {
  data: readonly TrafficSample[];
  isFolded?: boolean;
  footer?: ReactNode;
}

/** Delay and losses of the last half minute. */
export function TrafficStats({ data, footer, isFolded = false }: TrafficStatsProps): ReactElement {
  // Before the first sample an empty block holds the column's width; the footer waits too.
  if (data.length === 0) return <View style={styles.block} />;
  const { codec, latency, latencyLevel, loss, lossLevel } = trafficFigures(data);
  // The limits belong to the worse colour: 199 is green, 200 orange, 350 red.
  const latencyColor = latencyLevel >= 350 ? RED : latencyLevel >= 200 ? ORANGE : GREEN;
  // Any loss at all turns the chart orange, while its caption waits for 1%: a level of 0.4 shows
  // an orange chart without words.
  const lossColor = lossLevel >= 5 ? RED : lossLevel > 0 ? ORANGE : GREEN;
  const height = isFolded ? 40 : 60;
  // On a bright ground nobody reads a light green.
  const captionIn = (level: string): { color: string } => ({ color: darkMode.isDark() ? level : gaugeColors().text });
  return (
    <View style={styles.block}>
      <BarChart data={latency} height={height} fill={latencyColor} contentInset={{ top: 5, bottom: 5 }} />
      <Text style={[styles.caption, captionIn(latencyColor)]}>
        {`${codec} - Latency ${Math.ceil(latencyLevel)} ms`}
      </Text>
      <BarChart data={loss} height={height} fill={lossColor} contentInset={{ top: 5, bottom: 5 }} />
      {lossLevel >= 1 ? (
        <Text style={[styles.caption, captionIn(lossColor)]}>
          {`Packet loss ${lossLevel.toFixed(lossLevel < 10 ? 1 : 0)}%`}
        </Text>
      ) : null}
      {footer}
    </View>
  );
}

export interface BarChartProps {
  data: readonly number[];
  height: number;
  fill: string;
  contentInset?: { top?: number; bottom?: number };
}

export const BarChart = memo(function BarChart({ contentInset = {}, data, fill, height }: BarChartProps): ReactElement {
  // Stays 0 until the first layout, and no bars are drawn before that.
  const [width, setWidth] = useState(0);
  const { bottom = 0, top = 0 } = contentInset;
  const room = Math.max(0, height - top - bottom);
  // NaN, infinite and negative values count as 0; a single NaN would otherwise spoil the scale and
  // with it every height.
  const values = data.map((value) => (Number.isFinite(value) && value > 0 ? value : 0));
  // At least 1, so a series of zeros divides by 1 and small values stay small. With a height of 60
  // and insets of 5 and 5, room is 50, and 50, 100, 200 become 12.5, 25 and 50 high.
  const scale = Math.max(1, ...values);
  return (
    <View
      style={[styles.chart, { height, paddingBottom: bottom }]}
      onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
    >
      {width > 0
        ? values.map((value, place) => (
            <View key={place} style={styles.place}>
              <View style={[styles.bar, { height: (value / scale) * room, backgroundColor: fill }]} />
            </View>
          ))
        : null}
    </View>
  );
});

const styles = StyleSheet.create({
  block: { width: WIDTH, alignSelf: 'center' },
  caption: { fontSize: 11, lineHeight: 15, textAlign: 'center' },
  chart: { flexDirection: 'row', alignItems: 'flex-end' },
  place: { flex: 1, alignItems: 'center' },
  bar: { width: '95%' },
});
