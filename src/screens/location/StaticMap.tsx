import { memo, type ReactElement } from 'react';
import { StyleSheet, View } from 'react-native';
import { Circle, Svg } from 'react-native-svg';
import type { Coordinates } from '../../foundation/mapLinks';
import { isPlace } from '../../location/geoUtils';
import { AvatarPin, besideEachOther, DestinationMarker, type Spot, StartDot, StartLabel } from './mapPins';
import {
  centroid,
  clampZoom,
  DEFAULT_ZOOM,
  latLngToTileFrac,
  MAP_HEIGHT,
  MAP_WIDTH,
  metersPerPixel,
  pickZoomToFitPoints,
  TILE_SIZE,
  type TilePosition,
  tileUrl,
} from './tileGeometry';
import { TrackLines } from './trackLines';

type Degrees = number | undefined;

/** Two numbers make a place; where either is missing there is none. */
export interface StaticMapProps {
  /** Whose share this is. */
  latitude?: Degrees;
  longitude?: Degrees;
  /** The other side. */
  peerLatitude?: Degrees;
  peerLongitude?: Degrees;
  /** Where to meet. */
  destinationLatitude?: Degrees;
  destinationLongitude?: Degrees;
  startLatitude?: Degrees;
  startLongitude?: Degrees;
  peerStartLatitude?: Degrees;
  peerStartLongitude?: Degrees;
  /** The owner's way, oldest first. The same list until it changes. */
  trail?: readonly Coordinates[] | undefined;
  /** A point of the way that the user looks at: the owner stands there, in the middle. */
  scrubLatitude?: Degrees;
  scrubLongitude?: Degrees;
  ownerInitials?: string;
  peerInitials?: string;
  /** The owner is the other person: the user is red everywhere. */
  swapAvatarColors?: boolean;
  /** Within it, nobody sees the user. */
  circleCenterLatitude?: Degrees;
  circleCenterLongitude?: Degrees;
  circleRadiusMeters?: number | undefined;
  /** Without one, all points are in view. */
  zoom?: number | undefined;
  focusOnTarget?: MapTarget | null;
  fallbackCenterLatitude?: Degrees;
  fallbackCenterLongitude?: Degrees;
  /** The user has moved the view by so many pixels. */
  panX?: number;
  panY?: number;
  mapWidth?: number;
  mapHeight?: number;
}

export type MapTarget = 'peer' | 'destination' | 'owner';

const RED = '#E74C3C';
const BLUE = '#2E86DE';
const nowhere: Coordinates = { latitude: 0, longitude: 0 };
const noTrail: readonly Coordinates[] = [];

const placeOf = (latitude: Degrees, longitude: Degrees): Coordinates | null =>
  isPlace({ latitude, longitude }) ? { latitude: latitude!, longitude: longitude! } : null;

const placesOf = (map: StaticMapProps): Record<MapTarget | 'scrub' | 'start' | 'peerStart', Coordinates | null> => ({
  owner: placeOf(map.latitude, map.longitude),
  peer: placeOf(map.peerLatitude, map.peerLongitude),
  destination: placeOf(map.destinationLatitude, map.destinationLongitude),
  scrub: placeOf(map.scrubLatitude, map.scrubLongitude),
  start: placeOf(map.startLatitude, map.startLongitude),
  peerStart: placeOf(map.peerStartLatitude, map.peerStartLongitude),
});

/** A map that shows what it is told. Moving it is up to whoever draws it. */
export const StaticMap = memo(function StaticMap(map: StaticMapProps): ReactElement {
  const { mapHeight: height = MAP_HEIGHT, mapWidth: width = MAP_WIDTH, panX = 0, panY = 0 } = map;
  const { destination, owner: lastOwner, peer, peerStart, scrub, start } = placesOf(map);
  const owner = scrub ?? lastOwner;
  const { trail = noTrail } = map;
  const points = [owner, peer, destination, start, peerStart, ...trail].filter((point) => point !== null);
  const zoom =
    typeof map.zoom === 'number'
      ? clampZoom(map.zoom)
      : points.length > 1
        ? pickZoomToFitPoints(points, undefined, width, height, centroid(points))
        : DEFAULT_ZOOM;
  const focused = map.focusOnTarget ? { owner: lastOwner, peer, destination }[map.focusOnTarget] : null;
  const fallback = placeOf(map.fallbackCenterLatitude, map.fallbackCenterLongitude);
  const middle = scrub ?? focused ?? centroid(points) ?? fallback ?? nowhere;

  const center = latLngToTileFrac(middle.latitude, middle.longitude, zoom);
  center.xFrac += panX / TILE_SIZE;
  center.yFrac += panY / TILE_SIZE;
  const spotOf = (place: Coordinates | null): Spot | null => {
    if (!place) return null;
    const { xFrac, yFrac } = latLngToTileFrac(place.latitude, place.longitude, zoom);
    return {
      x: width / 2 + (xFrac - center.xFrac) * TILE_SIZE,
      y: height / 2 + (yFrac - center.yFrac) * TILE_SIZE,
    };
  };
  const pins = besideEachOther({ owner: spotOf(owner), peer: spotOf(peer), destination: spotOf(destination) });
  const [ownerColor, peerColor] = map.swapAvatarColors ? [BLUE, RED] : [RED, BLUE];
  const [startSpot, peerStartSpot] = [spotOf(start), spotOf(peerStart)];
  const trackStart = trail.length > 1 ? spotOf(trail[0]!) : null;
  const circle = circleOf(map, zoom);
  const circleSpot = spotOf(circle?.center ?? null);
  return (
    <View style={[styles.frame, { width, height }]}>
      <Tiles
        center={center}
        zoom={zoom}
        width={width}
        height={height}
        least={points.length > 1 || panX || panY ? 2 : 1}
      />
      {trackStart || circleSpot ? (
        <Svg width={width} height={height} style={styles.lines}>
          {circle && circleSpot ? (
            <Circle
              cx={circleSpot.x}
              cy={circleSpot.y}
              r={circle.radius}
              fill="rgba(142,68,173,0.12)"
              stroke="rgba(142,68,173,0.85)"
              strokeWidth={1.5}
              strokeDasharray="6 4"
            />
          ) : null}
          {trackStart ? <TrackLines trail={trail} zoom={zoom} start={trackStart} /> : null}
        </Svg>
      ) : null}
      {trackStart ? <StartLabel at={trackStart} /> : null}
      {startSpot ? <StartDot at={startSpot} color={ownerColor} /> : null}
      {peerStartSpot ? <StartDot at={peerStartSpot} color={peerColor} /> : null}
      {pins.destination ? <DestinationMarker at={pins.destination} /> : null}
      {pins.peer ? <AvatarPin at={pins.peer} color={peerColor} initials={map.peerInitials ?? ''} /> : null}
      {pins.owner ? <AvatarPin at={pins.owner} color={ownerColor} initials={map.ownerInitials ?? ''} /> : null}
    </View>
  );
});

/** Null for one that would be a speck, or far larger than the map. */
function circleOf(map: StaticMapProps, zoom: number): { center: Coordinates; radius: number } | null {
  const { circleRadiusMeters = 0, mapHeight = MAP_HEIGHT, mapWidth = MAP_WIDTH } = map;
  const center = placeOf(map.circleCenterLatitude, map.circleCenterLongitude);
  if (!center) return null;
  const radius = circleRadiusMeters / metersPerPixel(center.latitude, zoom);
  return radius >= 2 && radius <= 4 * Math.hypot(mapWidth, mapHeight) ? { center, radius } : null;
}

interface TilesProps {
  /** In the middle of the frame. */
  center: TilePosition;
  zoom: number;
  width: number;
  height: number;
  /** So many tiles around the middle one are there before the view moves. */
  least: number;
}

/** Where the world ends, nothing is drawn. */
function Tiles({ center: { maxTile, xFrac, yFrac }, height, least, width, zoom }: TilesProps): ReactElement {
  const [middleX, middleY] = [Math.floor(xFrac), Math.floor(yFrac)];
  const across = Math.max(least, Math.ceil(width / 2 / TILE_SIZE));
  const down = Math.max(least, Math.ceil(height / 2 / TILE_SIZE));
  const tiles: ReactElement[] = [];
  for (let y = Math.max(0, middleY - down); y <= Math.min(maxTile - 1, middleY + down); y++)
    for (let x = Math.max(0, middleX - across); x <= Math.min(maxTile - 1, middleX + across); x++)
      tiles.push(<Tile key={`${zoom}/${x}/${y}`} zoom={zoom} x={x} y={y} column={x - middleX} row={y - middleY} />);
  // Whole pixels: else a hair of the ground shows between the tiles.
  const place = {
    left: Math.round(width / 2 - (xFrac - middleX) * TILE_SIZE),
    top: Math.round(height / 2 - (yFrac - middleY) * TILE_SIZE),
  };
  return <View style={[styles.tiles, place]}>{tiles}</View>;
}

interface TileProps {
  zoom: number;
  x: number;
  y: number;
  column: number;
  row: number;
}

/** One that doesn't come leaves the ground in sight. */
const Tile = memo(function Tile({ column, row, x, y, zoom }: TileProps): ReactElement {
  return (
    <img
      src={tileUrl(zoom, x, y)}
      alt=""
      draggable={false}
      fetchPriority="high"
      width={TILE_SIZE}
      height={TILE_SIZE}
      style={{ position: 'absolute', left: column * TILE_SIZE, top: row * TILE_SIZE, maxWidth: 'none' }}
    />
  );
});

const styles = StyleSheet.create({
  frame: { borderRadius: 8, overflow: 'hidden', backgroundColor: '#e9ecef', pointerEvents: 'none', userSelect: 'none' },
  tiles: { position: 'absolute' },
  lines: { position: 'absolute', left: 0, top: 0 },
});
