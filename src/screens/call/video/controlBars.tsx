import type { ReactElement, ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AudioRoutePicker } from '../AudioRoutePicker';
import { CallButton } from '../CallButton';
import type { CallScreenProps } from '../CallScreenProps';
import { MuteButton } from '../MuteButton';

/** Of the round buttons. */
export const buttonSize = ({ isTablet }: Pick<CallScreenProps, 'isTablet'>): number => (isTablet ? 60 : 48);

const SHARE_BAR_GAP = 5;
const SHARE_BAR_TOP = 6;
const shareRowHeight = ({ isTablet }: Pick<CallScreenProps, 'isTablet'>): number => (isTablet ? 72 : 54);
/** What the bar takes from the picture above it. */
export const shareBarRoom = (screen: Pick<CallScreenProps, 'isTablet'>): number =>
  shareRowHeight(screen) + SHARE_BAR_TOP + 2 * SHARE_BAR_GAP;

export interface TalkButtonsOptions {
  screen: CallScreenProps;
  size: number;
  routesOpen: boolean;
  setRoutesOpen(open: boolean): void;
  opens: 'above' | 'below';
  hangUp(): void;
}

/** What every call needs, whatever is on its screen. */
export function talkButtons({ hangUp, opens, routesOpen, screen, setRoutesOpen, size }: TalkButtonsOptions): {
  mute: ReactElement;
  route: ReactElement;
  end: ReactElement;
} {
  const { availableAudioDevices, call, muted, selectAudioDevice, selectedAudioDevice, toggleMute } = screen;
  return {
    mute: <MuteButton key="mute" call={call} muted={muted} toggleMute={toggleMute} size={size} />,
    route: (
      <AudioRoutePicker
        key="route"
        switchesAtOnce
        routes={availableAudioDevices}
        selected={selectedAudioDevice}
        size={size}
        isOpen={routesOpen}
        setOpen={setRoutesOpen}
        opens={opens}
        select={selectAudioDevice}
      />
    ),
    end: <CallButton key="end" icon="phone-hangup" label="Hangup" tone="hangup" size={size} onPress={hangUp} />,
  };
}

/** Over the lower edge of the picture. */
export const ButtonRow = ({ bottom, children }: { bottom: number; children: ReactNode }): ReactElement => (
  <View role="toolbar" aria-label="Call" style={[styles.row, { bottom }]}>
    {children}
  </View>
);

/** Under the other phone's screen, of which it covers nothing. */
export const ShareBar = ({ children, screen }: { children: ReactNode; screen: CallScreenProps }): ReactElement => (
  <View
    role="toolbar"
    aria-label="Call"
    style={[
      styles.shareBar,
      { bottom: SHARE_BAR_GAP + screen.insets.bottom, height: shareRowHeight(screen) + SHARE_BAR_TOP },
    ]}
  >
    {children}
  </View>
);

/** So that nobody hangs up by a slip of the finger. */
export const Apart = ({ children }: { children: ReactNode }): ReactElement => (
  <View style={styles.apart}>{children}</View>
);

const styles = StyleSheet.create({
  row: {
    position: 'absolute',
    zIndex: 11,
    left: 0,
    right: 0,
    flexDirection: 'row',
    justifyContent: 'center',
    columnGap: 14,
    pointerEvents: 'box-none',
  },
  shareBar: {
    position: 'absolute',
    zIndex: 11,
    left: 10,
    right: 10,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    columnGap: 14,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: 'rgba(255, 255, 255, 0.3)',
    borderRadius: 14,
    backgroundColor: 'rgba(0, 0, 0, 0.85)',
  },
  apart: { marginLeft: 16 },
});
