import type { ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { MapButton } from './MapButton';
import type { MapTarget } from './StaticMap';
import { MAX_ZOOM, MIN_ZOOM } from './tileGeometry';
import type { MapViewControls } from './useMapView';

export interface MapControlsProps {
  view: MapViewControls;
  /** What is shown now, and what would be without a choice of the user. */
  zoom: number;
  fitted: number;
  /** Pins to go to, the first one first. */
  targets: readonly MapTarget[];
  width: number;
  height: number;
  isLarge: boolean;
  /** Something lies across the foot of the map, so high. */
  raisedBy: number;
  onOpenFullScreen?: (() => void) | undefined;
}

const PAN = 60;
const EDGE = 6;
const GAP = 10;
const small = { size: 30, glyph: 18, panSize: 22, panGlyph: 14 };
const large = { size: 60, glyph: 32, panSize: 44, panGlyph: 28 };

/** Buttons over a map, along its edges. */
export function MapControls({
  fitted,
  height,
  isLarge,
  onOpenFullScreen,
  raisedBy,
  targets,
  view,
  width,
  zoom,
}: MapControlsProps): ReactElement {
  const { glyph, panGlyph, panSize, size } = isLarge ? large : small;
  const [left, right, top, bottom] = [EDGE, EDGE, EDGE, EDGE + raisedBy];
  const [middleX, middleY] = [(width - panSize) / 2, (height - panSize) / 2];
  const disc = { size, glyph };
  const arrow = { size: panSize, glyph: panGlyph };
  return (
    <View style={[styles.over, { width, height }]}>
      <MapButton
        {...disc}
        icon="crosshairs-gps"
        label="Cycle focus through pins"
        place={{ left, top }}
        onPress={() => view.focusNext(targets)}
      />
      {onOpenFullScreen ? (
        <MapButton
          {...disc}
          icon="arrow-expand"
          label="Open map in full screen"
          place={{ left, top: top + size + GAP }}
          onPress={onOpenFullScreen}
        />
      ) : null}
      <MapButton
        {...disc}
        icon="plus"
        label="Zoom in"
        disabled={zoom >= MAX_ZOOM}
        place={{ right, top }}
        onPress={() => view.zoomBy(1, fitted)}
      />
      <MapButton
        {...disc}
        icon="minus"
        label="Zoom out"
        disabled={zoom <= MIN_ZOOM}
        place={{ right, bottom }}
        onPress={() => view.zoomBy(-1, fitted)}
      />
      <MapButton
        {...disc}
        icon="arrow-expand-all"
        label="Restore initial map view"
        place={{ left, bottom }}
        onPress={view.restore}
      />
      <MapButton
        {...arrow}
        icon="chevron-up"
        label="Pan up"
        place={{ left: middleX, top }}
        onPress={() => view.panBy(0, -PAN)}
      />
      <MapButton
        {...arrow}
        icon="chevron-down"
        label="Pan down"
        place={{ left: middleX, bottom }}
        onPress={() => view.panBy(0, PAN)}
      />
      <MapButton
        {...arrow}
        icon="chevron-left"
        label="Pan left"
        place={{ left: isLarge ? left : EDGE / 2, top: middleY }}
        onPress={() => view.panBy(-PAN, 0)}
      />
      <MapButton
        {...arrow}
        icon="chevron-right"
        label="Pan right"
        place={{ right: isLarge ? right : EDGE / 2, top: middleY }}
        onPress={() => view.panBy(PAN, 0)}
      />
    </View>
  );
}

const styles = StyleSheet.create({ over: { position: 'absolute', pointerEvents: 'box-none' } });
