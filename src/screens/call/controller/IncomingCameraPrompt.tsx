import { type ReactElement, useEffect, useEffectEvent, useState } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text } from 'react-native-paper';
import { Icon } from '../../../core/ui/Icon';
import { useWindowSize } from '../../../core/ui/screen';
import { EdgeToEdge, useWindowEdges } from '../../../core/ui/windowEdges';
import { StreamView } from '../../../core/ui/StreamView';
import type { IconName } from '../../../core/ui/icons';
import { phone } from '../../../platform/phone';
import { UserIcon } from '../../contacts/UserIcon';
import type { ShownPeer } from './shownPeer';

const SECONDS_TO_DECIDE = 20;
/** The picture must leave room for the name and the choice. */
const LOW = 480;

export interface IncomingCameraPromptProps {
  peer: ShownPeer;
  /** The other side's picture, once it is there. */
  remoteVideo: MediaStream | null;
  onAudio(): void;
  onVideo(): void;
}

/** A video call was accepted: with the own camera, or without? Who doesn't say stays unseen. */
export function IncomingCameraPrompt({ onAudio, onVideo, peer, remoteVideo }: IncomingCameraPromptProps): ReactElement {
  const [secondsLeft, setSecondsLeft] = useState(SECONDS_TO_DECIDE);
  useEffect(() => {
    const timer = phone.timers.every(1000, () => setSecondsLeft((left) => left - 1));
    return () => phone.timers.cancel(timer);
  }, []);
  const isLow = useWindowSize().height < LOW;
  const { covered } = useWindowEdges();
  const giveUp = useEffectEvent(onAudio);
  const isOver = secondsLeft <= 0;
  useEffect(() => {
    if (isOver) giveUp();
  }, [isOver]);
  return (
    <EdgeToEdge role="dialog" aria-label="Answer with video?" style={styles.layer}>
      <View style={styles.peer}>
        <UserIcon size={isLow ? 96 : 160} identity={{ uri: peer.uri, name: peer.name ?? '', photo: peer.photo }} />
        <Text numberOfLines={isLow ? 1 : 2} style={styles.name}>
          {peer.name || peer.uri}
        </Text>
      </View>
      {remoteVideo ? (
        <View style={StyleSheet.absoluteFill}>
          <StreamView stream={remoteVideo} />
        </View>
      ) : null}
      <View style={[styles.bar, { paddingBottom: 16 + covered.bottom }]}>
        <Choice icon="phone" label="Audio" note={`${Math.max(0, secondsLeft)}`} color="#3F4A54" onPress={onAudio} />
        <Choice icon="video" label="Video" color="#1FA855" onPress={onVideo} />
      </View>
    </EdgeToEdge>
  );
}

interface ChoiceProps {
  icon: IconName;
  label: string;
  note?: string;
  color: string;
  onPress(): void;
}
const Choice = ({ color, icon, label, note, onPress }: ChoiceProps): ReactElement => (
  <View style={styles.choice}>
    <Pressable
      role="button"
      aria-label={label}
      onPress={onPress}
      style={({ pressed }) => [styles.disc, { backgroundColor: color }, pressed && styles.pressed]}
    >
      <Icon name={icon} size={34} color="white" />
    </Pressable>
    <Text style={styles.label}>{label}</Text>
    <Text style={styles.note}>{note}</Text>
  </View>
);

const styles = StyleSheet.create({
  layer: { zIndex: 30, backgroundColor: 'black' },
  peer: { ...StyleSheet.absoluteFill, alignItems: 'center', justifyContent: 'center', gap: 16, paddingBottom: 120 },
  name: { paddingHorizontal: 24, color: 'white', fontSize: 28, lineHeight: 35, fontWeight: '600', textAlign: 'center' },
  bar: {
    position: 'absolute',
    left: 0,
    right: 0,
    bottom: 0,
    flexDirection: 'row',
    justifyContent: 'center',
    gap: 72,
    paddingTop: 20,
    backgroundColor: 'rgba(0, 0, 0, 0.55)',
  },
  choice: { alignItems: 'center' },
  disc: { width: 68, height: 68, alignItems: 'center', justifyContent: 'center', borderRadius: 34 },
  pressed: { opacity: 0.7 },
  label: { marginTop: 8, color: 'white', fontSize: 16, lineHeight: 21 },
  note: { minHeight: 18, color: 'rgba(255, 255, 255, 0.75)', fontSize: 14, lineHeight: 18 },
});
