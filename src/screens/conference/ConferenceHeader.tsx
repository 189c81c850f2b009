import { type ReactElement, type ReactNode, useRef, useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { headcount } from '../../conference/visit/headcount';
import { isBridge } from '../../conference/visit/roomPeople';
import type { RoomView } from '../../conference/visit/RoomVisit';
import { Icon } from '../../core/ui/Icon';
import type { IconName } from '../../core/ui/icons';
import { PopupMenu, PopupMenuDivider, PopupMenuItem } from '../../core/ui/PopupMenu';
import { useWindowEdges } from '../../core/ui/windowEdges';
import { userPart } from '../../foundation/addressParts';
import { BarButton } from '../bar/BarButton';
import { NuvraAppbarContent } from '../bar/NuvraAppbarContent';
import { BAR_HEIGHT } from '../call/CallOverlay';
import { callDuration } from '../call/overlay/callDuration';
import { useRecording } from './places';
import { type RoomMenuEntry, roomMenu } from './roomMenu';
import type { RoomScreen } from './RoomScreen';
import { useNow } from './useRoomNews';

interface HeaderProps {
  screen: RoomScreen;
  /** On a phone on its side, the buttons stand here. */
  children?: ReactNode;
}

/** The bar over a room: which one, since when, with how many, and the ways to look at it. */
export function ConferenceHeader({ children, screen }: HeaderProps): ReactElement {
  const { callContact, goBackFunc, isLandscape, visit } = screen;
  const { covered } = useWindowEdges();
  const title = userPart(callContact?.name || visit.room);
  const place = {
    height: BAR_HEIGHT + covered.top,
    paddingTop: covered.top,
    paddingLeft: covered.left,
    paddingRight: covered.right,
  };
  return (
    <View role="banner" style={[styles.bar, place]}>
      <BarButton icon="arrow-left" label="Back" size={26} onPress={goBackFunc} />
      <Title screen={screen} title={isLandscape ? `Room ${title}` : title} />
      {children}
      <ViewSwitch screen={screen} />
      <RoomMenu screen={screen} />
    </View>
  );
}

function Title({ screen, title }: { screen: RoomScreen; title: string }): ReactElement {
  const now = useNow();
  const subtitle = screen.systemMessage || statusOf(screen, now);
  return <NuvraAppbarContent title={title} subtitle={subtitle} subtitleStyle={styles.status} />;
}

function statusOf({ call, callState, reconnectingCall, visit }: RoomScreen, now: number): string {
  if (reconnectingCall) return 'Reconnecting call...';
  if (call.state === 'terminated') return 'Conference ended';
  const others = headcount(call);
  if (!callState) return 'Nobody joined yet';
  const clock = callDuration(now - callState.startTime.getTime() + 1000 * visit.ageAtJoin);
  return others > 0 ? `${clock} - ${others + 1} participants` : `${clock} and alone`;
}

const views: { view: RoomView; icon: IconName }[] = [
  { view: 'chat', icon: 'chat' },
  { view: 'audio', icon: 'account-voice' },
  { view: 'video', icon: 'video' },
];

function ViewSwitch({ screen }: HeaderProps): ReactElement {
  const { hideAboveLock, isAboveLock, isLandscape, open, visit } = screen;
  const { unread } = visit.chat;
  return (
    <View role="group" aria-label="View" style={styles.switch}>
      {views.map(({ icon, view }) => (
        <Pressable
          key={view}
          role="button"
          aria-label={`Switch to ${view} view`}
          aria-pressed={view === visit.view}
          onPress={() => {
            open(null);
            if (isAboveLock && view === 'chat') hideAboveLock(); // it is there once the phone is unlocked
            visit.lookAt(view);
          }}
          style={({ pressed }) => [styles.view, pressed && styles.pressed]}
        >
          <ViewIcon
            icon={icon}
            isManifold={view === 'video'}
            size={isLandscape ? 23 : 20}
            color={view === visit.view ? 'white' : 'rgba(255, 255, 255, 0.45)'}
          />
          {view === 'chat' && unread > 0 ? (
            <View style={styles.badge}>
              <Text aria-label={`${unread} unread`} style={styles.count}>
                {unread > 99 ? '99+' : unread}
              </Text>
            </View>
          ) : null}
        </Pressable>
      ))}
    </View>
  );
}

interface ViewIconProps {
  icon: IconName;
  /** Four small ones in a square: many people, each with a camera. */
  isManifold: boolean;
  size: number;
  color: string;
}

const ViewIcon = ({ color, icon, isManifold, size }: ViewIconProps): ReactElement =>
  isManifold ? (
    <View style={[styles.four, { width: size + 4 }]}>
      {[1, 2, 3, 4].map((place) => (
        <Icon key={place} name={icon} size={size / 2 + 2} color={color} />
      ))}
    </View>
  ) : (
    <Icon name={icon} size={size} color={color} />
  );

function RoomMenu({ screen }: HeaderProps): ReactElement {
  const { hangup, inviteToConferenceFunc, open, stage } = screen;
  const place = useRef<View>(null);
  const [isOpen, setOpen] = useState(false);
  const recording = useRecording(screen);
  const entries = roomMenu({
    view: screen.visit.view,
    isFolded: screen.isFolded,
    hasBridge: stage.people.list.some(isBridge),
    showsBridge: stage.showsBridge,
    isRecording: recording && recording.isRunning,
    pictures: stage.filmed.length,
  });
  const actions: Record<RoomMenuEntry['does'], () => void> = {
    invite: inviteToConferenceFunc,
    share: () => open('link'),
    bridge: () => stage.toggleBridge(),
    record: () => recording?.toggle(),
    speakers: () => open('speakers'),
    leave: hangup,
  };
  return (
    <>
      <View ref={place} style={styles.menu}>
        <BarButton
          icon="menu"
          label="Menu"
          size={26}
          onPress={() => {
            open(null);
            setOpen(!isOpen);
          }}
        />
      </View>
      <PopupMenu visible={isOpen} anchor={place} label="Menu" onDismiss={() => setOpen(false)}>
        {entries.map((entry) =>
          entry === 'divider' ? (
            <PopupMenuDivider key="divider" />
          ) : (
            <PopupMenuItem
              key={entry.does}
              icon={entry.icon}
              label={entry.label}
              onPress={() => {
                setOpen(false);
                actions[entry.does]();
              }}
            />
          ),
        )}
      </PopupMenu>
    </>
  );
}

const styles = StyleSheet.create({
  bar: {
    position: 'absolute',
    zIndex: 10,
    top: 0,
    left: 0,
    right: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    backgroundColor: 'rgba(67, 98, 148, 0.92)',
  },
  status: { color: 'rgba(255, 255, 255, 0.75)', fontVariant: ['tabular-nums'] },
  switch: {
    flexDirection: 'row',
    borderWidth: 1,
    borderColor: 'rgba(255, 255, 255, 0.45)',
    borderRadius: 20,
    paddingHorizontal: 4,
  },
  view: { width: 38, height: 38, alignItems: 'center', justifyContent: 'center' },
  four: { flexDirection: 'row', flexWrap: 'wrap' },
  pressed: { opacity: 0.6 },
  badge: {
    position: 'absolute',
    top: -4,
    right: 0,
    minWidth: 18,
    alignItems: 'center',
    paddingHorizontal: 4,
    borderRadius: 9,
    backgroundColor: '#D32F2F',
  },
  count: { color: 'white', fontSize: 11, lineHeight: 18, fontWeight: 'bold', letterSpacing: 0 },
  menu: { alignSelf: 'stretch', justifyContent: 'center' },
});
