import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { UserIcon } from '../../contacts/UserIcon';
import type { BubbleFacts } from './bubbleFacts';
import type { ChatRow } from './chatRow';

interface TimeLineProps {
  facts: BubbleFacts;
  peer: ChatRow['peer'];
  color: string;
}

/** At the lower edge of a bubble: who has heard how much, when it was sent, and how far it has come. */
export function TimeLine({ color, facts: { heard, ticks, time }, peer }: TimeLineProps): ReactElement | null {
  if (!time) return null;
  return (
    <View style={styles.line}>
      {heard > 0 ? <Heard percent={heard} peer={peer} /> : null}
      <Text style={[styles.time, { color }]}>{time}</Text>
      {ticks ? <Text style={styles.ticks}>{ticks}</Text> : null}
    </View>
  );
}

const Heard = ({ percent, peer }: { percent: number; peer: ChatRow['peer'] }): ReactElement => (
  <>
    <UserIcon identity={peer} size={15} />
    <View role="img" aria-label={`${percent}% heard`} style={styles.track}>
      <View style={[styles.heard, { width: `${Math.min(100, percent)}%` }]} />
    </View>
  </>
);

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: 4 },
  time: { fontSize: 11, lineHeight: 14, letterSpacing: 0, opacity: 0.85, fontVariant: ['tabular-nums'] },
  ticks: { fontSize: 10, lineHeight: 14, letterSpacing: -2, color: 'green' },
  track: { width: 60, height: 6, borderRadius: 3, overflow: 'hidden', backgroundColor: '#e0e0e0' },
  heard: { height: 6, backgroundColor: '#007AFF' },
});
