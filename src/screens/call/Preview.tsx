import { type ReactElement, useEffect, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import type { HangupReason } from '../../calls/hangupReasons';
import { Icon } from '../../core/ui/Icon';
import { StreamView } from '../../core/ui/StreamView';
import { EdgeToEdge, useWindowEdges } from '../../core/ui/windowEdges';
import { phone } from '../../platform/phone';
import { BarButton } from '../bar/BarButton';
import { NuvraAppbarContent } from '../bar/NuvraAppbarContent';
import { ConferenceDrawer } from '../conference/ConferenceDrawer';
import { BAR_HEIGHT } from './CallOverlay';

interface Device {
  deviceId: string;
  label: string;
  kind: string;
}

export interface PreviewProps {
  localMedia: MediaStream | null;
  isLandscape: boolean;
  /** The root's present message to the user. */
  systemMessage: string | null;
  setDevice(device: Device): void;
  /** By id, as the user's settings have them. */
  selectedDevices: { camera: string | null; mic: string | null };
  hangupCall(callUUID: string | null, reason: HangupReason): void;
}

/** The user's own camera and microphone, without anybody else. */
export function Preview(props: PreviewProps): ReactElement {
  const { hangupCall, isLandscape, localMedia, selectedDevices, setDevice } = props;
  const [isOpen, setOpen] = useState(false);
  const devices = useDevices(localMedia);
  const lists = [
    { title: 'Video cameras', kind: 'videoinput', chosen: selectedDevices.camera },
    { title: 'Audio inputs', kind: 'audioinput', chosen: selectedDevices.mic },
  ];
  return (
    <View style={styles.whole}>
      <EdgeToEdge aria-label="Preview" style={styles.screen}>
        <StreamView mirror stream={localMedia} />
        <Header
          message={props.systemMessage}
          close={() => hangupCall(null, 'stop_preview')}
          openMenu={() => setOpen(true)}
        />
        <ConferenceDrawer show={isOpen} close={() => setOpen(false)} isLandscape={isLandscape}>
          <ScrollView>
            {lists.map(({ chosen, kind, title }) => (
              <View key={kind} role="radiogroup" aria-label={title}>
                <Text style={styles.heading}>{title}</Text>
                {devices
                  .filter((device) => device.kind === kind)
                  .map((device) => (
                    <DeviceRow
                      key={device.deviceId}
                      label={device.label || title}
                      isChosen={device.deviceId === chosen}
                      choose={() => setDevice(device)}
                    />
                  ))}
              </View>
            ))}
          </ScrollView>
        </ConferenceDrawer>
      </EdgeToEdge>
    </View>
  );
}

interface HeaderProps {
  message: string | null;
  close(): void;
  openMenu(): void;
}

function Header({ close, message, openMenu }: HeaderProps): ReactElement {
  const { left, right, top } = useWindowEdges().covered;
  return (
    <View
      role="banner"
      style={[styles.bar, { height: BAR_HEIGHT + top, paddingTop: top, paddingLeft: left, paddingRight: right }]}
    >
      <BarButton icon="close" label="Close" size={26} onPress={close} />
      <NuvraAppbarContent title="Preview" subtitle={message ?? ''} />
      <BarButton icon="menu" label="Menu" size={26} onPress={openMenu} />
    </View>
  );
}

const DeviceRow = (props: { label: string; isChosen: boolean; choose(): void }): ReactElement => (
  <Pressable
    role="radio"
    aria-label={props.label}
    aria-checked={props.isChosen}
    onPress={props.choose}
    style={styles.device}
  >
    <Icon name={props.isChosen ? 'check-circle' : 'circle-outline'} size={20} color="#1565C0" />
    <Text style={styles.label}>{props.label}</Text>
  </Pressable>
);

/** Read anew with each picture: until the user allows the first one, devices have no names. */
function useDevices(localMedia: MediaStream | null): readonly Device[] {
  const [devices, setDevices] = useState<readonly Device[]>([]);
  useEffect(() => {
    let isWanted = true;
    phone.webrtc?.enumerateDevices().then(
      (found) => isWanted && setDevices(found),
      (error: unknown) => console.log('[preview] devices are not known:', error),
    );
    return () => {
      isWanted = false;
    };
  }, [localMedia]);
  return devices;
}

const styles = StyleSheet.create({
  /** Edges are counted from where screens begin. */
  whole: { flex: 1 },
  screen: { backgroundColor: 'black' },
  bar: {
    position: 'absolute',
    top: 0,
    left: 0,
    right: 0,
    flexDirection: 'row',
    alignItems: 'center',
    backgroundColor: 'rgba(67, 98, 148, 0.88)',
  },
  heading: { color: '#555555', fontSize: 14, lineHeight: 20, marginTop: 16, marginHorizontal: 12 },
  device: { flexDirection: 'row', alignItems: 'center', gap: 12, minHeight: 48, paddingHorizontal: 12 },
  label: { flex: 1, color: 'black', fontSize: 16, lineHeight: 22 },
});
