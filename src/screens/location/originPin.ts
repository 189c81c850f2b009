import type { Coordinates } from '../../foundation/mapLinks';
import type { Spot } from './mapPins';
import { clampZoom, DEFAULT_ZOOM, latLngToTileFrac, TILE_SIZE, tileFracToLatLng } from './tileGeometry';

const FARTHEST = 240;
const clamp = (value: number): number => Math.min(FARTHEST, Math.max(-FARTHEST, value)) || 0;

/** Where a share is to begin: some pixels away from where the user is. */
export interface OriginPin {
  /** Where the user is. */
  fix: Coordinates | null;
  pan: Spot;
  zoom: number;
}

export const firstOrigin = (fix: Coordinates | null): OriginPin => ({ fix, pan: { x: 0, y: 0 }, zoom: DEFAULT_ZOOM });

export const panned = (pin: OriginPin, x: number, y: number): OriginPin => ({
  ...pin,
  pan: { x: clamp(x), y: clamp(y) },
});

/** The same place stays under the mark. */
export function zoomedOrigin(pin: OriginPin, step: 1 | -1): OriginPin {
  const zoom = clampZoom(pin.zoom + step);
  const scale = 2 ** (zoom - pin.zoom);
  return { ...panned(pin, pin.pan.x * scale, pin.pan.y * scale), zoom };
}

/** Null while the user has not moved the map: the share begins where they are. */
export function chosenOrigin({ fix, pan, zoom }: OriginPin): Coordinates | null {
  if (!fix || (pan.x === 0 && pan.y === 0)) return null;
  const { xFrac, yFrac } = latLngToTileFrac(fix.latitude, fix.longitude, zoom);
  return tileFracToLatLng(xFrac + pan.x / TILE_SIZE, yFrac + pan.y / TILE_SIZE, zoom);
}

/** The user was found somewhere else: what they have chosen stays chosen. */
export function followed(pin: OriginPin, fix: Coordinates | null): OriginPin {
  const chosen = chosenOrigin(pin);
  if (!fix || !chosen) return { ...pin, fix };
  const [to, from] = [chosen, fix].map(({ latitude, longitude }) => latLngToTileFrac(latitude, longitude, pin.zoom));
  return panned({ ...pin, fix }, (to!.xFrac - from!.xFrac) * TILE_SIZE, (to!.yFrac - from!.yFrac) * TILE_SIZE);
}
