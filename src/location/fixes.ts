import { timestampedLog } from '../foundation/log';
import type { Position, PositionError } from '../platform/geolocation';
import { phone } from '../platform/phone';
import type { LocationFix } from './payload';

const PRECISE_WITHIN_MS = 12_000;
const COARSE_WITHIN_MS = 6000;
/** As good as a new one, for a coarse position. */
const RECENT_MS = 10_000;

export const fixOf = ({ coords, timestamp }: Position): LocationFix => ({
  latitude: coords.latitude,
  longitude: coords.longitude,
  accuracy: coords.accuracy,
  timestamp,
});

/** Where the phone is: to the metre if it finds out in time, else roughly. */
export async function getCurrentCoordinates(): Promise<LocationFix> {
  const { geolocation } = phone;
  if (!geolocation) throw new Error('Geolocation module not available');
  try {
    return fixOf(await geolocation.current({ highAccuracy: true, timeout: PRECISE_WITHIN_MS, maximumAge: 0 }));
  } catch (error) {
    const { code, message } = error as PositionError;
    timestampedLog('[location] no precise position:', message, `code=${code}`, '— a coarse one will do');
    return fixOf(await geolocation.current({ highAccuracy: false, timeout: COARSE_WITHIN_MS, maximumAge: RECENT_MS }));
  }
}
