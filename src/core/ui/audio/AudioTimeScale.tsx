import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { G, Line, Svg, Text as SvgText } from 'react-native-svg';
import { useScaleColors } from './levelColors';

const SHORTEST_S = 3;
const MARKS = 5;
const anchors = ['start', 'middle', 'middle', 'middle', 'end'] as const;

/** What stands under the five marks of so many seconds. */
export function timeLabels(seconds: number): string[] {
  return Array.from({ length: MARKS }, (_, mark) => {
    const time = (seconds * mark) / (MARKS - 1);
    if (seconds < 10) return (Math.round(time * 10 + 1e-9) / 10).toFixed(1);
    return String(mark === MARKS - 1 ? Math.floor(seconds) : Math.round(time));
  });
}

export function AudioTimeScale({
  width = 240,
  durationSec = 0,
}: {
  width?: number;
  durationSec?: number;
}): ReactElement | null {
  const { baseline, tick, text } = useScaleColors();
  if (!(durationSec >= SHORTEST_S)) return null;
  return (
    <View style={{ width }}>
      <Svg width={width} height={14}>
        <Line x1={0} x2={width} y1={0.5} y2={0.5} stroke={baseline} strokeWidth={1} />
        {timeLabels(durationSec).map((label, mark) => {
          const x = (mark / (MARKS - 1)) * width;
          return (
            <G key={mark}>
              <Line x1={x} x2={x} y1={0} y2={3} stroke={tick} strokeWidth={1} />
              <SvgText x={x} y={12} fontSize={8} fill={text} textAnchor={anchors[mark]!}>
                {label}
              </SvgText>
            </G>
          );
        })}
      </Svg>
      <View style={styles.captions}>
        <Text style={[styles.caption, { color: text }]}>Duration</Text>
        <Text style={[styles.caption, { color: text }]}>sec</Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  captions: { flexDirection: 'row', justifyContent: 'space-between' },
  caption: { fontSize: 9, lineHeight: 12 },
});
