import type { ReactElement } from 'react';
import { StyleSheet, type TextStyle, View, type ViewStyle } from 'react-native';
import { useWindowEdges, type WindowEdges } from '../../core/ui/windowEdges';
import { figuresLine } from '../../quality/figuresLine';
import { networkFigures } from '../../quality/gaugeFigures';
import { useFigures } from '../../quality/useFigures';
import { BarButton } from '../bar/BarButton';
import { NuvraAppbarContent } from '../bar/NuvraAppbarContent';
import { CallMenu } from './overlay/CallMenu';
import type { CallOverlayProps } from './overlay/CallOverlayProps';
import { useCallStatus } from './overlay/useCallStatus';

export const BAR_HEIGHT = 60;

/** The bar over the screens of a call: whom it is with, how it is, the way back to the chat, and all that can be done. */
export function CallOverlay(props: CallOverlayProps): ReactElement | null {
  const { figuresOf = null, media, remoteDisplayName, remoteUri, show, systemMessage } = props;
  const { state, status } = useCallStatus(props);
  const figures = useFigures(figuresOf, networkFigures)?.figures;
  const edges = useWindowEdges();
  if (!show) return null;
  const isEstablished = state === 'established';
  const line = isEstablished && figures ? `${status}  ${figuresLine(figures)}` : status;
  return (
    <View role="banner" style={[styles.bar, placeIn(edges)]}>
      {props.goBackFunc ? (
        <BarButton icon="arrow-left" label="Back" size={28} onPress={props.goBackFunc} />
      ) : (
        <View style={styles.edge} />
      )}
      <NuvraAppbarContent
        title={remoteDisplayName || remoteUri || 'Audio call'}
        subtitle={systemMessage || line}
        subtitleStyle={styles.status}
      />
      {props.inlineButtons?.length ? <View style={styles.inline}>{props.inlineButtons}</View> : null}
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
  // First of all, nobody shows more of the phone than they want.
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
  return <BarButton icon="camera-switch" label="Swap video" size={24} onPress={() => swapVideo?.()} />;
}

/** Up under the phone's status bar and out to both sides of the window, with its controls where nothing covers them. */
const placeIn = ({ covered, outside }: WindowEdges): ViewStyle => ({
  top: -outside.top,
  left: -outside.left,
  right: -outside.right,
  height: BAR_HEIGHT + covered.top,
  paddingTop: covered.top,
  paddingLeft: covered.left,
  paddingRight: covered.right,
});

/** Two blanks stand between figures. */
const withItsBlanks = { whiteSpace: 'pre' } as TextStyle;

const styles = StyleSheet.create({
  bar: {
    position: 'absolute',
    zIndex: 10,
    flexDirection: 'row',
    alignItems: 'center',
    backgroundColor: 'rgba(67, 98, 148, 0.88)',
  },
  edge: { width: 12 },
  inline: { flexDirection: 'row', alignItems: 'center', columnGap: 10, marginRight: 6 },
  status: { color: 'rgba(255, 255, 255, 0.7)', ...withItsBlanks },
});
