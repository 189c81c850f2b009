import type { ReactElement } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text, useTheme } from 'react-native-paper';
import { timestampedLog } from '../../foundation/log';
import type { Call, CallState } from '../../nuvrartc/types';
import { phone } from '../../platform/phone';

const TONE_MS = 150;
/** The other side of a call hears it as long as the phone itself. */
const CALL_TONE_MS = 500;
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

interface KeypadProps {
  /** For a place beside something else. */
  compact?: boolean;
  press(digit: string, tone: string): void;
  /** Holding 0, where that means something. */
  holdZero?: () => void;
}

/** The keys of a telephone. */
const Keypad = ({ compact = false, holdZero, press }: KeypadProps): ReactElement => (
  <View role="group" aria-label="Dialpad" style={styles.pad}>
    {rows.map((keys, row) => (
      <View key={row} style={[styles.row, { marginVertical: compact ? 4 : 8 }]}>
        {keys.map(({ digit, letters, tone = digit }) => (
          <PadKey
            key={digit}
            digit={digit}
            letters={letters}
            compact={compact}
            onPress={() => press(digit, tone)}
            onHold={digit === '0' ? holdZero : undefined}
          />
        ))}
      </View>
    ))}
  </View>
);

export interface DTMFPadProps {
  onDigit(digit: string): void;
  compact?: boolean;
}

/** Enters a number. */
export function DTMFPad({ compact = false, onDigit }: DTMFPadProps): ReactElement {
  const enter = (digit: string, tone: string): void => {
    timestampedLog('[DTMF/keypad] key pressed digit=', digit, 'mode= number-entry');
    phone.sounds.playKeyTone(tone, TONE_MS);
    onDigit(digit);
  };
  return <Keypad compact={compact} press={enter} holdZero={() => enter('+', '0')} />;
}

export interface CallDTMFPadProps {
  compact?: boolean;
  call: Pick<Call, 'id' | 'state'> | null;
  callKeepSendDtmf(digits: string): void;
}

const statesThatHear: ReadonlySet<CallState | null> = new Set(['established', 'accepted', 'early-media']);

/** Sends digits on a call. They may be a PIN, so the log doesn't get them. */
export function CallDTMFPad({ call, callKeepSendDtmf, compact = false }: CallDTMFPadProps): ReactElement {
  const send = (digit: string, tone: string): void => {
    const state = call?.state ?? null;
    timestampedLog('[DTMF/keypad] key pressed digits= 1 mode= in-call call=', call?.id ?? 'none', 'callState=', state);
    phone.sounds.playKeyTone(tone, CALL_TONE_MS);
    if (statesThatHear.has(state)) callKeepSendDtmf(digit);
    else timestampedLog('[DTMF/keypad] NOT sent — call state is', state);
  };
  return <Keypad compact={compact} press={send} />;
}

interface PadKeyProps {
  digit: string;
  letters: string;
  compact: boolean;
  onPress(): void;
  onHold: (() => void) | undefined;
}

function PadKey({ compact, digit, letters, onHold, onPress }: PadKeyProps): ReactElement {
  const { colors, dark } = useTheme();
  const size = compact ? 46 : 64;
  const lettersSize = digit === '0' ? (compact ? 15 : 18) : compact ? 8 : 10;
  return (
    <Pressable
      role="button"
      aria-label={digit}
      onPress={onPress}
      delayLongPress={HOLD_MS}
      onLongPress={onHold}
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
