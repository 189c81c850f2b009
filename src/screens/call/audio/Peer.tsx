import { type ReactElement, useRef } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text, useTheme } from 'react-native-paper';
import { UserIcon } from '../../contacts/UserIcon';
import type { AudioCallView, Form } from './AudioCallView';
import { peerTexts } from './peerTexts';
import { InvitePlace } from './places';

const avatarSizes: Record<Form, number> = { folded: 82, flat: 68, tablet: 102, upright: 102 };
const DOUBLE_TAP_MS = 300;

/** Who is at the other end: the first thing that a glance must find. */
export function Peer({ view }: { view: AudioCallView }): ReactElement {
  const { form, isLandscape, photo, remoteDisplayName, remoteUri, showLogs } = view;
  const { colors } = useTheme();
  const { address, name } = peerTexts(remoteUri, remoteDisplayName);
  const isSmall = form === 'folded';
  const size = form === 'tablet' && isLandscape ? avatarSizes.flat : avatarSizes[form];
  return (
    <View style={styles.peer}>
      <View>
        <UserIcon size={size} identity={{ uri: remoteUri, name: remoteDisplayName ?? '', photo }} />
        <InvitePlace {...view} />
      </View>
      <Text
        role="heading"
        numberOfLines={isSmall ? 1 : 2}
        style={[isSmall ? styles.smallName : styles.name, { color: colors.onSurface }]}
      >
        {name}
      </Text>
      {address === name ? null : (
        <DoubleTapped onDoubleTap={showLogs}>
          <Text
            numberOfLines={1}
            style={[isSmall ? styles.smallAddress : styles.address, { color: colors.onSurfaceVariant }]}
          >
            {address}
          </Text>
        </DoubleTapped>
      )}
    </View>
  );
}

/** For whoever helps a user: the log, without leaving the call. */
function DoubleTapped({ children, onDoubleTap }: { children: ReactElement; onDoubleTap(): void }): ReactElement {
  const lastTap = useRef(0);
  const tapped = (): void => {
    const now = Date.now();
    const isSecond = now - lastTap.current < DOUBLE_TAP_MS;
    lastTap.current = isSecond ? 0 : now;
    if (isSecond) onDoubleTap();
  };
  return (
    <Pressable tabIndex={-1} style={styles.line} onPress={tapped}>
      {children}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  peer: { alignItems: 'center', maxWidth: '100%', paddingHorizontal: 16 },
  name: { marginTop: 14, fontSize: 30, lineHeight: 37, fontWeight: '600', textAlign: 'center' },
  smallName: { marginTop: 6, fontSize: 18, lineHeight: 23, fontWeight: '600', textAlign: 'center' },
  line: { maxWidth: '100%' },
  address: { marginTop: 2, fontSize: 18, lineHeight: 24, textAlign: 'center' },
  smallAddress: { fontSize: 12, lineHeight: 16, textAlign: 'center' },
});
