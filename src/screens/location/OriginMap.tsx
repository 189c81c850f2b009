import { type ReactElement, useRef } from 'react';
import { ActivityIndicator, type GestureResponderEvent, StyleSheet, Text, View } from 'react-native';
import { useDialogMapSize } from '../../core/ui/DialogCard';
import { fingersAreOurs } from '../../core/ui/fingersAreOurs';
import { useModalColors } from '../../core/ui/paperTheme';
import { MapButton } from './MapButton';
import type { Spot } from './mapPins';
import { movedDistance, placeLine } from './mapTexts';
import { chosenOrigin, type OriginPin, panned, zoomedOrigin } from './originPin';
import { PREVIEW_BUTTON, PreviewFrame } from './PreviewFrame';
import { StaticMap } from './StaticMap';
import { haversineMeters } from './tileGeometry';

export interface OriginMapProps {
  pin: OriginPin;
  change(pin: OriginPin): void;
  initials: string;
}

const HEIGHT = 180;

/** Where a share begins: the user drags the map under the mark in its middle. */
export function OriginMap({ change, initials, pin }: OriginMapProps): ReactElement {
  const { height, width } = useDialogMapSize(HEIGHT);
  const { panel, textSecondary } = useModalColors();
  const { fix, pan, zoom } = pin;
  if (!fix)
    return (
      <View style={[styles.waiting, { height, width, backgroundColor: panel }]}>
        <ActivityIndicator color={textSecondary} />
        <Text numberOfLines={1} style={{ color: textSecondary }}>
          Acquiring your location…
        </Text>
      </View>
    );
  const chosen = chosenOrigin(pin);
  return (
    <PreviewFrame
      width={width}
      height={height}
      zoom={zoom}
      onZoom={(step) => change(zoomedOrigin(pin, step))}
      caption={`${placeLine(chosen ?? fix)}${chosen ? `  ·  moved ${movedDistance(haversineMeters(fix, chosen) ?? 0)}` : ''}`}
      note={chosen && 'Adjusted by hand — drag to refine'}
      button={
        chosen ? (
          <MapButton
            {...PREVIEW_BUTTON}
            icon="crosshairs-gps"
            label="Reset pin to my GPS location"
            onPress={() => change(panned(pin, 0, 0))}
          />
        ) : null
      }
    >
      <Draggable pan={pan} drag={(x, y) => change(panned(pin, x, y))}>
        <StaticMap
          latitude={fix.latitude}
          longitude={fix.longitude}
          ownerInitials={initials}
          mapWidth={width}
          mapHeight={height}
          zoom={zoom}
          panX={pan.x}
          panY={pan.y}
        />
        {/* Where it stands on the user's own pin, the letter can be read. */}
        <View style={[styles.mark, chosen && styles.moved]}>{chosen ? <View style={styles.dot} /> : null}</View>
      </Draggable>
    </PreviewFrame>
  );
}

interface DraggableProps {
  pan: Spot;
  drag(x: number, y: number): void;
  children: React.ReactNode;
}

/** The map follows the finger, and nothing else does. */
function Draggable({ children, drag, pan }: DraggableProps): ReactElement {
  const start = useRef<Spot>({ x: 0, y: 0 });
  const take = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent): void => {
    start.current = { x: pan.x + pageX, y: pan.y + pageY };
  };
  const move = ({ nativeEvent: { pageX, pageY } }: GestureResponderEvent): void =>
    drag(start.current.x - pageX, start.current.y - pageY);
  return (
    <View
      aria-label="Where the share begins"
      onStartShouldSetResponder={() => true}
      onMoveShouldSetResponder={() => true}
      onResponderTerminationRequest={() => false}
      onResponderGrant={take}
      onResponderMove={move}
      style={fingersAreOurs}
    >
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  waiting: {
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    borderRadius: 8,
  },
  mark: {
    position: 'absolute',
    left: '50%',
    top: '50%',
    width: 28,
    height: 28,
    marginLeft: -14,
    marginTop: -14,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 2,
    borderRadius: 14,
    borderColor: 'white',
    boxShadow: '0 0 2px rgba(0,0,0,0.5)',
    pointerEvents: 'none',
  },
  moved: { backgroundColor: 'rgba(21,101,192,0.35)' },
  dot: { width: 6, height: 6, borderRadius: 3, backgroundColor: 'white' },
});
