import type { Coordinates } from '../../foundation/mapLinks';
import { mapServices } from '../../foundation/mapServices';
import { isPlace } from '../../location/geoUtils';
import { phone } from '../../platform/phone';
import type { LocationBubbleRecord } from './locationRecord';

export interface NamedPlace {
  place: Coordinates;
  label: string;
}

/** What a bubble opens in another app. Null while it only knows places that stand for others. */
export function placeToOpen({
  destination,
  peerCoords,
  peerDeferred,
  privacyDeferred,
  value,
}: LocationBubbleRecord): NamedPlace | null {
  if (isPlace(destination)) return { place: destination, label: 'Meeting point' };
  if (isPlace(peerCoords) && !peerDeferred) return { place: peerCoords, label: 'Peer location' };
  return isPlace(value) && !privacyDeferred ? { place: value, label: 'Shared location' } : null;
}

export async function openInMaps({ label, place: { latitude, longitude } }: NamedPlace): Promise<void> {
  const place = `${latitude},${longitude}`;
  const link =
    phone.device.os === 'ios'
      ? `maps:?ll=${place}&q=${place}`
      : `geo:${place}?q=${place}(${encodeURIComponent(label)})`;
  await phone.app
    .open(link)
    .catch(() => phone.app.open(`${mapServices.map}?q=${place}`))
    .catch((error: Error) => console.log('[location] nothing opens a map:', error.message));
}
