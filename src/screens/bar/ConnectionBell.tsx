/*
 * Draws the bell button, whose background tells the state of the line and whose icon tells whether
 * "do not disturb" is on. bellColor turns the connection and the registration into one of four
 * colours, and the component picks the icon's colour to suit. A spinner and a badge with the error
 * code are laid over the button when there is something to tell.
 */
import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { ActivityIndicator, Text } from 'react-native-paper';
import { BarButton } from './BarButton';
import type { BarProps } from './route';

type Line = Pick<BarProps, 'connection' | 'registrationState'>;

const colors = { ready: 'rgba(33, 171, 99, 0.9)', joining: 'orange', lost: 'red', idle: 'white' } as const;

/** Green: calls and messages can come. */
export function bellColor({ connection, registrationState }: Line): string {
  const isRegistered = registrationState === 'registered';
  if (connection?.state === 'ready') return isRegistered ? colors.ready : colors.joining;
  // Red needs both a closed connection and no registration. Closed but still "registered" stays
  // white, and so do a null connection and any state other than "ready" or "closed".
  return connection?.state === 'closed' && !isRegistered ? colors.lost : colors.idle;
}

/** The server was slow: the next try mends it, so the user need not know. */
const REQUEST_TIMEOUT = '408';

export interface ConnectionBellProps extends Line, Pick<BarProps, 'dnd' | 'registerErrorCode'> {
  /**
   * Given to the button as it is, while the box adds 24 and the spinner 20: a size of 24 makes a
   * box of 48 and a ring of 44, which fits inside.
   */
  size: number;
  /** The journal is being read. */
  isSyncing: boolean;
  toggleDnd(): void;
}

export function ConnectionBell({
  size,
  dnd,
  isSyncing,
  registerErrorCode,
  toggleDnd,
  ...line
}: ConnectionBellProps): ReactElement {
  // Compared with colors further down: the icon is dark on white and orange, and white on green
  // and red. A colour added to the table gets a white icon unless it is named there too.
  const background = bellColor(line);
  return (
    <View style={[styles.box, { width: size + 24, height: size + 24 }]}>
      <BarButton
        icon={dnd ? 'bell-off-outline' : 'bell-outline'}
        label="Do not disturb"
        isOn={dnd}
        size={size}
        background={background}
        color={background === colors.idle || background === colors.joining ? '#1F2A37' : 'white'}
        onPress={toggleDnd}
      />
      {isSyncing ? (
        <View style={styles.over}>
          <ActivityIndicator size={size + 20} color="#2196F3" />
        </View>
      ) : null}
      {registerErrorCode && registerErrorCode !== REQUEST_TIMEOUT ? (
        <Text numberOfLines={1} style={styles.badge}>
          {registerErrorCode}
        </Text>
      ) : null}
    </View>
  );
}

/**
 * The spinner and the badge lie over the button, so both let touches through. Otherwise they would
 * catch presses meant for the bell.
 */
const styles = StyleSheet.create({
  box: { alignItems: 'center', justifyContent: 'center' },
  over: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center', pointerEvents: 'none' },
  badge: {
    position: 'absolute',
    bottom: 0,
    left: -4,
    paddingHorizontal: 4,
    borderRadius: 7,
    overflow: 'hidden',
    fontSize: 9,
    lineHeight: 14,
    fontWeight: 'bold',
    color: 'white',
    backgroundColor: '#bb2222',
    pointerEvents: 'none',
  },
});
