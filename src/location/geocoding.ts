import { timestampedLog } from '../foundation/log';
import { type Coordinates, validCoordinates } from '../foundation/mapLinks';
import { mapServices } from '../foundation/mapServices';
import { phone } from '../platform/phone';

/** Asks a public service where an address is. */
export async function geocodeAddress(address: unknown): Promise<Coordinates | null> {
  if (typeof address !== 'string' || !address) return null;
  try {
    const response = await phone.http.request(
      `${mapServices.geocoder}/search?format=json&limit=1&q=${encodeURIComponent(address)}`,
      { headers: { 'User-Agent': 'Nuvra/1.0 (com.dorvane.nuvra; meet-me-there)', Accept: 'application/json' } },
    );
    if (response.status < 200 || response.status > 299) {
      timestampedLog('[location] geocode: HTTP', response.status);
      return null;
    }
    return readPlace(response.json());
  } catch (error) {
    timestampedLog('[location] geocode: error', error instanceof Error ? error.message : error);
    return null;
  }
}

function readPlace(places: unknown): Coordinates | null {
  if (!Array.isArray(places) || places.length === 0) {
    timestampedLog('[location] geocode: no results');
    return null;
  }
  const { lat, lon } = places[0] as { lat?: string; lon?: string };
  const found = validCoordinates(Number.parseFloat(String(lat)), Number.parseFloat(String(lon)));
  if (found) timestampedLog('[location] geocode: matched');
  return found;
}
