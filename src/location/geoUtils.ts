import type { Coordinates } from '../foundation/mapLinks';
import { mapServices } from '../foundation/mapServices';
import { timestampedLog } from '../foundation/log';
import { phone } from '../platform/phone';

const EARTH_RADIUS_M = 6_371_008;
const KM_PER_DEGREE = 111;
/** The public service takes one question a second. */
const ASK_AGAIN_AFTER_MS = 1100;

const radians = (degrees: number): number => (degrees * Math.PI) / 180;
const degrees = (angle: number): number => (angle * 180) / Math.PI;

export const isPlace = (value: unknown): value is Coordinates => {
  const { latitude, longitude } = (value ?? {}) as Partial<Coordinates>;
  return typeof latitude === 'number' && typeof longitude === 'number';
};

/** Infinite when either place isn't known, so that nobody counts as near. */
export function haversineMeters(one: unknown, other: unknown): number {
  if (!isPlace(one) || !isPlace(other)) return Number.POSITIVE_INFINITY;
  const north = Math.sin(radians(other.latitude - one.latitude) / 2);
  const east = Math.sin(radians(other.longitude - one.longitude) / 2);
  const part = north ** 2 + Math.cos(radians(one.latitude)) * Math.cos(radians(other.latitude)) * east ** 2;
  return 2 * EARTH_RADIUS_M * Math.asin(Math.min(1, Math.sqrt(part)));
}

/** Stands for a place that nobody is to know: 4 to 7 km away from it. */
export function dummyOriginPoint({ latitude, longitude }: Coordinates): Coordinates {
  const angle = (4000 + Math.random() * 3000) / EARTH_RADIUS_M;
  const bearing = Math.random() * 2 * Math.PI;
  const from = radians(latitude);
  const to = Math.asin(Math.sin(from) * Math.cos(angle) + Math.cos(from) * Math.sin(angle) * Math.cos(bearing));
  const east = Math.atan2(
    Math.sin(bearing) * Math.sin(angle) * Math.cos(from),
    Math.cos(angle) - Math.sin(from) * Math.sin(to),
  );
  return { latitude: degrees(to), longitude: ((longitude + degrees(east) + 540) % 360) - 180 };
}

/** In any direction. */
export function pickMeetingDestinationKm(from: Coordinates, km: number): Coordinates | null {
  if (!isPlace(from) || !Number.isFinite(km) || km <= 0) return null;
  const bearing = Math.random() * 2 * Math.PI;
  const narrowing = Math.cos(radians(from.latitude)) || 1;
  return {
    latitude: from.latitude + (km / KM_PER_DEGREE) * Math.cos(bearing),
    longitude: from.longitude + (km / (KM_PER_DEGREE * narrowing)) * Math.sin(bearing),
  };
}

/** Where somebody could stand, as far as the map service knows. */
export async function pickMeetingDestinationKmOnLand(
  from: Coordinates,
  km: number,
  attempts = 5,
): Promise<Coordinates | null> {
  for (let attempt = 1; attempt <= attempts; attempt++) {
    const place = pickMeetingDestinationKm(from, km);
    if (!place) return null;
    try {
      if (await isPointOnLand(place)) return place;
    } catch (error) {
      console.log('[sim] nobody says whether the place is on land:', (error as Error).message);
      return place;
    }
    timestampedLog(`[sim] the place is in water, another one (${attempt}/${attempts})`);
    await new Promise<void>((later) => void phone.timers.after(ASK_AGAIN_AFTER_MS, later));
  }
  return pickMeetingDestinationKm(from, km);
}

const waters = new Set(['water', 'bay', 'strait', 'coastline', 'beach', 'reef', 'sea', 'ocean']);
const lands = [
  'country',
  'country_code',
  'state',
  'city',
  'town',
  'village',
  'hamlet',
  'county',
  'suburb',
  'neighbourhood',
];

export async function isPointOnLand({ latitude, longitude }: Coordinates): Promise<boolean> {
  const place = `lat=${latitude.toFixed(6)}&lon=${longitude.toFixed(6)}`;
  const response = await phone.http.request(
    `${mapServices.geocoder}/reverse?format=jsonv2&${place}&zoom=10&addressdetails=1`,
    {
      headers: {
        Accept: 'application/json',
        'User-Agent': `Tesmo-Mobile/meet-sim (${phone.deployment.serverProjectPage})`,
      },
    },
  );
  if (response.status < 200 || response.status > 299) throw new Error(`The map service answered ${response.status}`);
  return isLand(response.json());
}

/** An answer that names no place means the open sea. */
export function isLand(answer: unknown): boolean {
  const about = (answer ?? {}) as { class?: unknown; type?: unknown; address?: Record<string, unknown> };
  const { address = {} } = about;
  if (address['water'] || about.class === 'waterway') return false;
  if (about.class === 'natural' && waters.has(String(about.type).toLowerCase())) return false;
  return lands.some((name) => Boolean(address[name]));
}
