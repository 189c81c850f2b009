import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text, useTheme } from 'react-native-paper';
import { timestampedLog } from '../../foundation/log';
import { phone } from '../../platform/phone';

const TONE_MS = 150;
/** Holding 0 writes "+". */
const HOLD_MS = 1000;

interface Key {
  digit: string;
  letters: string;
  /** The tone's name, where it isn't the digit. */
  tone?: string;
}

const rows: Key[][] = [
  [
    { digit: '1', letters: '' },
    { digit: '2', letters: 'ABC' },
    { digit: '3', letters: 'DEF' },
  ],
  [
    { digit: '4', letters: 'GHI' },
    { digit: '5', letters: 'JKL' },
    { digit: '6', letters: 'MNO' },
  ],
  [
    { digit: '7', letters: 'PQRS' },
    { digit: '8', letters: 'TUV' },
    { digit: '9', letters: 'WXYZ' },
  ],
  [
    { digit: '*', letters: '', tone: 'star' },
    { digit: '0', letters: '+' },
    { digit: '#', letters: '', tone: 'pound' },
  ],
];

/** Of a key, and of one that is pressed. */
const grounds = {
  day: ['rgba(0,0,0,0.04)', 'rgba(51,122,183,0.25)'],
  night: ['rgba(255,255,255,0.07)', 'rgba(255,255,255,0.25)'],
};

export interface DTMFPadProps {
  onDigit(digit: string): void;
  /** For a place beside something else. */
  compact?: boolean;
}

/** A telephone's keypad for entering numbers. */
export const DTMFPad = ({ onDigit, compact = false }: DTMFPadProps): ReactElement => (
  <View role="group" aria-label="Dialpad" style={styles.pad}>
    {rows.map((keys, row) => (
      <View key={row} style={[styles.row, { marginVertical: compact ? 5 : 8 }]}>
        {keys.map((key) => (
          <PadKey key={key.digit} {...key} compact={compact} onDigit={onDigit} />
        ))}
      </View>
    ))}
  </View>
);

function PadKey({ compact, digit, letters, onDigit, tone = digit }: Key & Required<DTMFPadProps>): ReactElement {
  const { colors, dark } = useTheme();
  const size = compact ? 50 : 64;
  const lettersSize = digit === '0' ? (compact ? 15 : 18) : compact ? 8 : 10;
  const enter = (entered: string): void => {
    timestampedLog('[DTMF/keypad] key pressed digit=', entered);
    phone.sounds.playKeyTone(tone, TONE_MS);
    onDigit(entered);
  };
  return (
    <Pressable
      role="button"
      aria-label={digit}
      onPress={() => enter(digit)}
      delayLongPress={HOLD_MS}
      onLongPress={digit === '0' ? () => enter('+') : undefined}
      style={({ pressed }) => [
        styles.key,
        { width: size, height: size, borderRadius: size / 2 },
        { backgroundColor: grounds[dark ? 'night' : 'day'][pressed ? 1 : 0] },
      ]}
    >
      <Text style={{ fontSize: compact ? 18 : 22, lineHeight: compact ? 22 : 26, color: colors.onSurface }}>
        {digit}
      </Text>
      {/* Keys without letters keep the line, so that all digits stand at one height. */}
      <Text
        style={[styles.letters, { height: compact ? 12 : 14, fontSize: lettersSize, color: colors.onSurfaceVariant }]}
      >
        {letters}
      </Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  pad: { alignItems: 'center' },
  row: { flexDirection: 'row' },
  key: { alignItems: 'center', justifyContent: 'center', marginHorizontal: 10 },
  letters: { letterSpacing: 1.5, lineHeight: 14 },
});
