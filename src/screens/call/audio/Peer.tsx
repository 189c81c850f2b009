import { type ReactElement, useRef } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Text, useTheme } from 'react-native-paper';
import { UserIcon } from '../../contacts/UserIcon';
import type { AudioCallView, Form } from './AudioCallView';
import { InviteBadge } from './InviteBadge';
import { peerTexts } from './peerTexts';

// The name and how the call is are read at arm's length, so they are larger than anything else.
const avatarSizes: Record<Form, number> = { folded: 82, flat: 68, tablet: 102, upright: 102 };
const DOUBLE_TAP_MS = 300;
/** In letters. */
const LONG_NAME = 24;

/** Who is at the other end. */
export function Peer({ view }: { view: AudioCallView }): ReactElement {
  const { form, isFolded: isSmall, isLandscape, photo, remoteDisplayName, remoteUri, showLogs } = view;
  const { colors } = useTheme();
  const { address, name } = peerTexts(remoteUri, remoteDisplayName);
  const size = form === 'tablet' && isLandscape ? avatarSizes.flat : avatarSizes[form];
  return (
    <View style={styles.peer}>
      <View>
        <UserIcon size={size} identity={{ uri: remoteUri, name: remoteDisplayName ?? '', photo }} />
        <InviteBadge {...view} />
      </View>
      <Text
        role="heading"
        numberOfLines={form === 'flat' ? 2 : isSmall ? 1 : 3}
        style={[
          isSmall ? styles.smallName : styles.name,
          !isSmall && name.length > LONG_NAME && (form === 'flat' ? styles.longNameBeside : styles.longName),
          { color: colors.onSurface },
        ]}
      >
        {name}
      </Text>
      <DoubleTapped onDoubleTap={showLogs}>
        <Text
          numberOfLines={1}
          style={[isSmall ? styles.smallAddress : styles.address, { color: colors.onSurfaceVariant }]}
        >
          {address}
        </Text>
      </DoubleTapped>
    </View>
  );
}

/** How the call is. The bar has the same in small letters, for a screen reader too. */
export function Status({ view: { isFolded, status } }: { view: AudioCallView }): ReactElement {
  const { colors } = useTheme();
  return (
    <Text
      aria-hidden
      numberOfLines={2}
      style={[isFolded ? styles.smallStatus : styles.status, { color: colors.onSurface }]}
    >
      {status}
    </Text>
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
  name: {
    marginTop: 14,
    fontSize: 30,
    lineHeight: 37,
    fontWeight: '600',
    textAlign: 'center',
    writingDirection: 'auto',
  },
  longName: { fontSize: 24, lineHeight: 30 },
  /** Where the name has a column: the dots of one that is cut off need room beside its last word. */
  longNameBeside: { fontSize: 20, lineHeight: 26 },
  smallName: {
    marginTop: 6,
    fontSize: 18,
    lineHeight: 23,
    fontWeight: '600',
    textAlign: 'center',
    writingDirection: 'auto',
  },
  line: { maxWidth: '100%' },
  address: { marginTop: 2, fontSize: 18, lineHeight: 24, textAlign: 'center' },
  status: { marginTop: 22, fontSize: 28, lineHeight: 35, textAlign: 'center', fontVariant: ['tabular-nums'] },
  smallStatus: { marginTop: 4, fontSize: 18, lineHeight: 23, textAlign: 'center', fontVariant: ['tabular-nums'] },
  smallAddress: { fontSize: 12, lineHeight: 16, textAlign: 'center' },
});
