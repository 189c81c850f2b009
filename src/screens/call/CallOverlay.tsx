import type { ReactElement } from 'react';
import { StyleSheet, View, type ViewStyle } from 'react-native';
import { phone } from '../../platform/phone';
import { BarButton } from '../home/BarButton';
import { NuvraAppbarContent } from '../home/NuvraAppbarContent';
import { CallMenu } from './overlay/CallMenu';
import type { CallOverlayProps } from './overlay/CallOverlayProps';
import { useCallStatus } from './overlay/useCallStatus';

const HEIGHT = 60;
/** The first Android that draws apps under the system's bars. */
const EDGE_TO_EDGE_FROM = 34;
/** Inside both ends of a bar that reaches from edge to edge. */
const END_GAP = 4;
const NO_INSETS = { top: 0, right: 0, bottom: 0, left: 0 };

/** The bar over the screens of a call: whom it is with, how it is, the way back to the chat, and all that can be done. */
export function CallOverlay(props: CallOverlayProps): ReactElement | null {
  const { media, remoteDisplayName, remoteUri, show, systemMessage } = props;
  const { state, status } = useCallStatus(props);
  if (!show) return null;
  const isEstablished = state === 'established';
  return (
    <View role="banner" style={[styles.bar, placeOf(props)]}>
      {props.goBackFunc ? (
        <BarButton icon="arrow-left" label="Back" size={28} onPress={props.goBackFunc} />
      ) : (
        <View style={styles.edge} />
      )}
      <NuvraAppbarContent
        title={remoteDisplayName || remoteUri || 'Audio call'}
        subtitle={systemMessage || status}
        subtitleStyle={styles.status}
      />
      {props.inlineButtons}
      {isEstablished && media === 'video' && props.swapVideo ? <QuickAction {...props} /> : null}
      <CallMenu bar={props} isEstablished={isEstablished} />
    </View>
  );
}

/** What is wanted most often during a video call. */
function QuickAction(props: CallOverlayProps): ReactElement {
  const {
    pointerMode = false,
    remotePeerSharing,
    screenSharing,
    stopScreenShare,
    swapVideo,
    togglePointerMode,
  } = props;
  if (remotePeerSharing && togglePointerMode)
    return (
      <BarButton
        icon={pointerMode ? 'eye' : 'gesture-tap'}
        label="Remote pointer"
        size={24}
        color={pointerMode ? '#4CAF50' : 'white'}
        isOn={pointerMode}
        onPress={togglePointerMode}
      />
    );
  if (screenSharing)
    return (
      <BarButton
        icon="monitor-off"
        label="Stop screen share"
        size={24}
        color="#E53935"
        onPress={() => stopScreenShare?.()}
      />
    );
  return <BarButton icon="camera-switch" label="Swap video" size={24} onPress={() => swapVideo?.()} />;
}

/** Up under the phone's status bar, where apps are drawn there; on its side, from edge to edge. */
function placeOf({ insets = NO_INSETS, isLandscape, leftInsetOrigin, parentBledLeft }: CallOverlayProps): ViewStyle {
  const { apiLevel, os } = phone.device;
  const top = os === 'ios' || apiLevel >= EDGE_TO_EDGE_FROM ? insets.top : 0;
  const upright = { top: -top, height: HEIGHT + top, paddingTop: top };
  if (!isLandscape) return { ...upright, left: 0, right: 0 };
  const [left, right] = [parentBledLeft || !leftInsetOrigin ? 0 : -insets.left, -insets.right];
  const gap = parentBledLeft ? END_GAP : 0;
  return { ...upright, left, right, paddingLeft: insets.left + gap, paddingRight: insets.right + gap };
}

const styles = StyleSheet.create({
  bar: {
    position: 'absolute',
    zIndex: 10,
    flexDirection: 'row',
    alignItems: 'center',
    backgroundColor: 'rgba(67, 98, 148, 0.88)',
  },
  edge: { width: 12 },
  status: { color: 'rgba(255, 255, 255, 0.7)' },
});
