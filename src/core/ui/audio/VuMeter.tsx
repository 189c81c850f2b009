import type { ReactElement } from 'react';
import { type DimensionValue, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { levelColor, useScaleColors } from './levelColors';

const CELLS = 20;

export interface VuMeterProps {
  /** 0 to 1. */
  level?: number | undefined;
  label?: string;
  /** For a screen reader, where the place says to everybody else whose it is. */
  name?: string;
  width?: DimensionValue;
  cellHeight?: number;
}

export function VuMeter({
  level = 0,
  label,
  name = label ?? 'Level',
  width = '60%',
  cellHeight = 8,
}: VuMeterProps): ReactElement {
  const { baseline, text } = useScaleColors();
  const lit = Math.min(CELLS, Math.round(level * CELLS));
  return (
    <View style={[styles.meter, { width }]} role="meter" aria-label={name} aria-valuenow={lit}>
      <View style={styles.row}>
        {Array.from({ length: CELLS }, (_, cell) => (
          <View
            key={cell}
            style={[
              styles.cell,
              { height: cellHeight, backgroundColor: cell < lit ? levelColor((cell + 0.5) / CELLS) : baseline },
            ]}
          />
        ))}
      </View>
      {label ? <Text style={[styles.label, { color: text }]}>{label}</Text> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  meter: { alignSelf: 'center' },
  row: { flexDirection: 'row' },
  cell: { flex: 1, marginHorizontal: 1, borderRadius: 1 },
  label: {
    marginTop: 2,
    fontSize: 10,
    lineHeight: 14,
    letterSpacing: 0.5,
    textAlign: 'center',
    textTransform: 'uppercase',
  },
});
