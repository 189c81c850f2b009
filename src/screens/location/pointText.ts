import type { Coordinates } from '../../foundation/mapLinks';
import { mapServices } from '../../foundation/mapServices';

/** "📍 Position on 5/3/2026, 12:00:00" and a link to a map. Without a time, it says none. */
export function pointText({ latitude, longitude, timestamp }: Coordinates & { timestamp?: number | null }): string {
  const time = timestamp ? ` on ${new Date(timestamp).toLocaleString()}` : '';
  return `📍 Position${time}\n${mapServices.map}?q=${latitude},${longitude}`;
}
