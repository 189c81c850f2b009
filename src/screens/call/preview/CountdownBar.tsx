import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';

export interface CountdownBarProps {
  secondsLeft: number;
  total: number;
  isPaused: boolean;
}

/** A cell for each second, and one after the other goes out. */
export const CountdownBar = ({ isPaused, secondsLeft, total }: CountdownBarProps): ReactElement => (
  <View role="timer" aria-label={`Starts in ${secondsLeft} seconds`} style={styles.bar}>
    {Array.from({ length: total }, (_, cell) => (
      <View key={cell} style={[styles.cell, cell < secondsLeft && (isPaused ? styles.standing : styles.running)]} />
    ))}
  </View>
);

const styles = StyleSheet.create({
  bar: { flexDirection: 'row', alignSelf: 'stretch', gap: 3, height: 6 },
  cell: { flex: 1, borderRadius: 3, backgroundColor: 'rgba(255, 255, 255, 0.2)' },
  running: { backgroundColor: 'rgba(0, 200, 90, 0.9)' },
  standing: { backgroundColor: 'rgba(255, 255, 255, 0.85)' },
});
