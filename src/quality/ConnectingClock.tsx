import { type ReactElement, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { clockText } from '../foundation/clockTexts';
import { phone } from '../platform/phone';
import { gaugeColors } from './gaugeColors';

const MARKS = [0, 6, 12, 18, 24];
/** While the user can still think better of it. */
const COUNTDOWN_S = 4;
/** A screen that is drawn anew takes over the clock of the last one. */
const SAME_CLOCK_MS = 1500;

const clock = { startedAt: 0, stoppedAt: 0 };

function begin(): void {
  if (!clock.startedAt || (clock.stoppedAt && Date.now() - clock.stoppedAt > SAME_CLOCK_MS))
    clock.startedAt = Date.now();
}

function beginCounting(): number {
  clock.startedAt = Date.now() - COUNTDOWN_S * 1000;
  return COUNTDOWN_S;
}

const stepNow = (): number => Math.max(0, Math.floor((Date.now() - clock.startedAt) / 1000));

export interface ConnectingClockProps {
  /** The call waits for its start. */
  awaitsStart: boolean;
  /** It has ended: the hand stays where it is. */
  isFrozen: boolean;
  isRinging: boolean;
  hasCall: boolean;
}

/** The hand comes to twelve while the countdown runs, and then shows how long the other side has been called. */
export function ConnectingClock({ awaitsStart, hasCall, isFrozen, isRinging }: ConnectingClockProps): ReactElement {
  const [step, setStep] = useState(() => {
    begin();
    return stepNow();
  });
  const isRunning = !isFrozen && (hasCall || awaitsStart);
  useEffect(() => {
    if (!isRunning) return;
    clock.stoppedAt = 0; // the one before has stopped only now
    const timer = phone.timers.every(1000, () => setStep(stepNow()));
    return () => {
      phone.timers.cancel(timer);
      clock.stoppedAt = Date.now();
    };
  }, [isRunning]);
  // The call's own seconds begin at its start, however early that came.
  const [didAwait, setDidAwait] = useState(awaitsStart);
  if (awaitsStart !== didAwait) {
    setDidAwait(awaitsStart);
    if (didAwait) setStep(beginCounting());
  }
  const { ground, main, text } = gaugeColors();
  const seconds = step - COUNTDOWN_S;
  const isCalling = isRunning && !awaitsStart && seconds >= 0;
  return (
    <View role="timer" aria-label="Calling" style={[styles.face, { borderColor: text }]}>
      {MARKS.map((angle) => (
        <View key={angle} style={[styles.arm, { transform: [{ rotate: `${-angle}deg` }] }]}>
          <View style={[styles.mark, { backgroundColor: text }]} />
        </View>
      ))}
      <View style={[styles.arm, { transform: [{ rotate: `${-24 + 6 * step}deg` }] }]}>
        <View style={styles.hand} />
      </View>
      <View style={[styles.centre, { backgroundColor: text }]} />
      {isCalling ? (
        <>
          <Text style={[styles.label, styles.above, { color: text, textShadowColor: ground, textShadowRadius: 5 }]}>
            {isRinging ? 'Ringing…' : 'Calling…'}
          </Text>
          <Text style={[styles.label, styles.below, { color: main }]}>{elapsed(seconds)}</Text>
        </>
      ) : null}
    </View>
  );
}

const elapsed = (seconds: number): string => clockText(Math.floor(seconds / 60), seconds % 60);

const SIZE = 126;
const styles = StyleSheet.create({
  face: { width: SIZE, height: SIZE, borderRadius: SIZE / 2, borderWidth: 3 },
  arm: { ...StyleSheet.absoluteFill, alignItems: 'center' },
  mark: { width: 2.5, height: 9, opacity: 0.85 },
  hand: { width: 3, height: SIZE / 2 - 7, marginTop: 4, borderRadius: 1.5, backgroundColor: '#D32F2F' },
  centre: { position: 'absolute', top: SIZE / 2 - 7.5, left: SIZE / 2 - 7.5, width: 9, height: 9, borderRadius: 4.5 },
  // The hand passes behind the words.
  label: { position: 'absolute', left: 0, right: 0, textAlign: 'center', fontSize: 13, lineHeight: 17 },
  above: { top: 30 },
  below: { bottom: 26, fontWeight: 'bold' },
});
