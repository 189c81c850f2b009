import { type ReactElement, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { IconButton, Text } from 'react-native-paper';
import { userPart } from '../../foundation/addressParts';
import type { ConferenceCall } from '../../nuvrartc/types';
import { phone } from '../../platform/phone';
import { CallButton } from '../call/CallButton';
import type { RoomSurroundings } from './ConferenceProps';
import { RoomTile } from './RoomTile';
import { tileSize } from './tileGrid';
import { usePeople } from './usePeople';

export interface PlainRoomProps extends RoomSurroundings {
  call: ConferenceCall;
  hangup(): void;
}

/** Everybody in the room, and the few things that nobody can do without. */
export function PlainRoom(props: PlainRoomProps): ReactElement {
  const { call, goBackFunc, hangup, insets, inviteToConferenceFunc, lookupContact, muted, toggleMute } = props;
  const [area, setArea] = useState({ width: 0, height: 0 });
  const [camera, turnCamera] = useCamera(call);
  const people = usePeople(call);
  const room = call.remoteIdentity.uri;
  // The app keeps clear of an iPhone's edges, but a dark room fills the screen.
  const { bottom, left, right, top } = phone.device.os === 'ios' ? insets : noInsets;
  const edges = { top: -top, right: -right, bottom: -bottom, paddingTop: top, paddingRight: right, paddingLeft: left };

  const size = tileSize(people.length + 1, area);
  return (
    <View role="main" style={[styles.screen, edges]}>
      <View style={styles.bar}>
        <IconButton icon="arrow-left" iconColor="white" accessibilityLabel="Back to home" onPress={goBackFunc} />
        <Text role="heading" numberOfLines={1} style={styles.title}>
          {lookupContact(room)?.name || userPart(room)}
        </Text>
      </View>
      <ScrollView
        style={styles.people}
        contentContainerStyle={styles.grid}
        onLayout={({ nativeEvent: { layout } }) => setArea({ width: layout.width - 12, height: layout.height - 12 })}
      >
        {people.map(({ id, identity, muted: isMuted, streams }) => {
          const contact = lookupContact(identity.uri);
          return (
            <RoomTile
              key={id}
              {...size}
              name={contact?.name || identity.displayName || userPart(identity.uri)}
              address={identity.uri}
              photo={contact?.photo}
              muted={isMuted ?? false}
              stream={streams[0] ?? null}
            />
          );
        })}
        <RoomTile
          key={`me ${camera?.enabled}`}
          {...size}
          mirror
          name="You"
          fullName={call.localIdentity.displayName || userPart(call.localIdentity.uri)}
          address={call.localIdentity.uri}
          muted={muted}
          stream={call.getLocalStreams()[0] ?? null}
        />
      </ScrollView>
      <View role="toolbar" aria-label="Conference" style={[styles.buttons, { paddingBottom: 12 + bottom }]}>
        <CallButton
          icon={muted ? 'microphone-off' : 'microphone'}
          label="Mute/unmute audio"
          isOn={muted}
          onPress={() => toggleMute(call.id, !muted)}
        />
        {camera ? (
          <CallButton
            icon={camera.enabled ? 'video' : 'video-off'}
            label={camera.enabled ? 'Stop video' : 'Start video'}
            onPress={() => turnCamera(!camera.enabled)}
          />
        ) : null}
        <CallButton icon="account-plus" label="Invite participants..." onPress={inviteToConferenceFunc} />
        <CallButton icon="phone-hangup" label="Leave conference" tone="hangup" onPress={hangup} />
      </View>
    </View>
  );
}

/** Without a camera there is nothing to turn on. */
function useCamera(call: ConferenceCall): [MediaStreamTrack | null, (on: boolean) => void] {
  const [, setOn] = useState<boolean | null>(null);
  const [camera = null] = call.getLocalStreams()[0]?.getVideoTracks() ?? [];
  const turn = (on: boolean): void => {
    if (camera) camera.enabled = on;
    setOn(on);
  };
  return [camera, turn];
}

const noInsets = { top: 0, right: 0, bottom: 0, left: 0 };

const styles = StyleSheet.create({
  screen: { ...StyleSheet.absoluteFill, backgroundColor: '#101214' },
  bar: { flexDirection: 'row', alignItems: 'center', minHeight: 56, paddingRight: 16 },
  title: { flex: 1, color: 'white', fontSize: 20, lineHeight: 26 },
  people: { flex: 1 },
  grid: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'center',
    alignContent: 'center',
    gap: 6,
    padding: 6,
  },
  buttons: { flexDirection: 'row', justifyContent: 'center', gap: 18, paddingTop: 12 },
});
