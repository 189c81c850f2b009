import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button, Text } from 'react-native-paper';
import { getMessageDateTags } from '../dateTags';
import type { ChatRow } from './chatRow';

interface DayLineProps {
  row: ChatRow;
  /** To all that was said on a day: "2024-03-05". */
  onJump(day: string): void;
}

/** Above the first message of a day. What was found by a search has the way to the rest of its day there. */
export function DayLine({ onJump, row }: DayLineProps): ReactElement | null {
  const { currentMessage, dayLines, palette, today } = row;
  const day = getMessageDateTags(currentMessage.createdAt)?.day;
  if (!day || dayLines === 'none') return null;
  return (
    <View style={styles.line}>
      {dayLines === 'jumps' ? (
        <Button
          compact
          mode="contained"
          icon="calendar-arrow-right"
          buttonColor="#436294"
          textColor="white"
          accessibilityLabel={`Go to ${day.label}`}
          labelStyle={styles.jumpLabel}
          style={styles.jump}
          onPress={() => onJump(day.id)}
        >
          {`Go to ${day.label}`}
        </Button>
      ) : (
        <Text style={[styles.day, palette.isDark ? styles.atNight : styles.byDay]}>
          {nearbyDay(currentMessage.createdAt, today) ?? day.label}
        </Text>
      )}
    </View>
  );
}

function nearbyDay(date: Date, today: string): string | null {
  if (date.toDateString() === today) return 'Today';
  const next = new Date(date.getFullYear(), date.getMonth(), date.getDate() + 1);
  return next.toDateString() === today ? 'Yesterday' : null;
}

const styles = StyleSheet.create({
  line: { alignItems: 'center', paddingTop: 8, paddingBottom: 12 },
  jump: { borderRadius: 16 },
  jumpLabel: { fontSize: 13, lineHeight: 18, marginVertical: 7 },
  day: {
    paddingHorizontal: 10,
    paddingVertical: 4,
    borderRadius: 12,
    overflow: 'hidden',
    color: 'white',
    fontSize: 12,
    lineHeight: 16,
    fontWeight: '600',
  },
  byDay: { backgroundColor: 'rgba(0,0,0,0.45)' },
  atNight: { backgroundColor: 'rgba(255,255,255,0.15)' },
});
