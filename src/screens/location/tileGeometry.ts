import type { Coordinates } from '../../foundation/mapLinks';
import { haversineMeters as metersBetween, isPlace } from '../../location/geoUtils';
import { phone } from '../../platform/phone';

/** The edge of a tile, in pixels. */
export const TILE_SIZE = 256;
export const MIN_ZOOM = 3;
export const MAX_ZOOM = 18;
export const DEFAULT_ZOOM = 15;
export const MAP_WIDTH = 300;
export const MAP_HEIGHT = 200;
const FIT_MARGIN = 40;
const TILE_SUBDOMAINS = ['a', 'b', 'c'];
const METERS_PER_PIXEL_Z0 = 156543.03392;
/** Nearer than this, two points are one. */
const SAME_DEGREES = 0.000001;

/** Counted in tiles, from the upper left corner of the world. */
export interface TilePosition {
  xFrac: number;
  yFrac: number;
  /** So many tiles lie along each side of the world. */
  maxTile: number;
}

type MaybePlace = Partial<Coordinates> | null | undefined;

export const clampZoom = (zoom: number): number => Math.min(MAX_ZOOM, Math.max(MIN_ZOOM, zoom));

export function latLngToTileFrac(latitude: number, longitude: number, zoom: number): TilePosition {
  const maxTile = 2 ** zoom;
  return {
    xFrac: ((longitude + 180) / 360) * maxTile,
    yFrac: ((1 - Math.asinh(Math.tan((latitude * Math.PI) / 180)) / Math.PI) / 2) * maxTile,
    maxTile,
  };
}

export function tileFracToLatLng(xFrac: number, yFrac: number, zoom: number): Coordinates {
  const maxTile = 2 ** zoom;
  return {
    latitude: (Math.atan(Math.sinh(Math.PI * (1 - (2 * yFrac) / maxTile))) * 180) / Math.PI,
    longitude: (xFrac / maxTile) * 360 - 180,
  };
}

/** Neighbours come from different names of the server, so that a browser asks for more of them at a time. */
export function tileUrl(zoom: number, x: number, y: number): string {
  const server = phone.deployment.mapTiles.replace('://', `://${TILE_SUBDOMAINS[(x + y) % 3]}.`);
  return `${server}/${zoom}/${x}/${y}.png`;
}

/** The nearest look at which all points are in view, if `middle`, or else the middle of them all, is that of the map. */
export function pickZoomToFitPoints(
  points: readonly MaybePlace[],
  margin = FIT_MARGIN,
  width = MAP_WIDTH,
  height = MAP_HEIGHT,
  middle: Coordinates | null = null,
): number {
  const places = points.filter(isPlace);
  const first = places[0];
  const isOne = ({ latitude, longitude }: Coordinates): boolean =>
    Math.abs(latitude - first!.latitude) <= SAME_DEGREES && Math.abs(longitude - first!.longitude) <= SAME_DEGREES;
  if (places.length < 2 || places.every(isOne)) return DEFAULT_ZOOM;
  // Each zoom shows everything twice as large, so one look at the points is enough.
  const { x, y } = spanOf(places, middle);
  for (let zoom = MAX_ZOOM; zoom > MIN_ZOOM; zoom--) {
    const scale = 2 ** zoom * TILE_SIZE;
    if (x * scale + 2 * margin <= width && y * scale + 2 * margin <= height) return zoom;
  }
  return MIN_ZOOM;
}

/** As shares of the world. */
function spanOf(places: readonly Coordinates[], middle: Coordinates | null): { x: number; y: number } {
  let [left, right, top, bottom] = [Infinity, -Infinity, Infinity, -Infinity];
  for (const { latitude, longitude } of places) {
    const { xFrac, yFrac } = latLngToTileFrac(latitude, longitude, 0);
    left = Math.min(left, xFrac);
    right = Math.max(right, xFrac);
    top = Math.min(top, yFrac);
    bottom = Math.max(bottom, yFrac);
  }
  if (!middle) return { x: right - left, y: bottom - top };
  const { xFrac, yFrac } = latLngToTileFrac(middle.latitude, middle.longitude, 0);
  return { x: 2 * Math.max(right - xFrac, xFrac - left), y: 2 * Math.max(bottom - yFrac, yFrac - top) };
}

export function centroid(points: readonly MaybePlace[]): Coordinates | null {
  const places = points.filter(isPlace);
  if (places.length === 0) return null;
  const mean = (name: keyof Coordinates): number => places.reduce((sum, place) => sum + place[name], 0) / places.length;
  return { latitude: mean('latitude'), longitude: mean('longitude') };
}

/** Null when either place isn't known. */
export function haversineMeters(one: MaybePlace, other: MaybePlace): number | null {
  const meters = metersBetween(one, other);
  return Number.isFinite(meters) ? meters : null;
}

/** What one pixel covers on the ground. */
export const metersPerPixel = (latitude: number, zoom: number): number =>
  (METERS_PER_PIXEL_Z0 * Math.cos((latitude * Math.PI) / 180)) / 2 ** zoom;
