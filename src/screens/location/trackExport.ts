/*
 * Hands a recorded trail to other apps, either as a KML file or as a walking route in a map app.
 * An export names the file, writes it to the cache folder and asks the phone to open it, going
 * over to the share sheet if the error suggests that no app can. Both ways out need at least two
 * points and otherwise just notify the user.
 */
import { twoDigits } from '../../foundation/clockTexts';
import { mapServices } from '../../foundation/mapServices';
import { timestampedLog } from '../../foundation/log';
import { phone } from '../../platform/phone';
import type { TrailPoint } from './locationTrail';
import { trackKml } from './trackKml';

/** Whose way it is. */
export interface TrackOwner {
  name?: string | null | undefined;
  uri: string;
}

export interface Track {
  trail: readonly TrailPoint[];
  owner: TrackOwner;
  notify(text: string): void;
}

const MAX_WAYPOINTS = 8;
const KML = 'application/vnd.google-earth.kml+xml';
const isWithoutApp = (why: string): boolean => /no app|not found|associated|no activity|unable to/i.test(why);

const nameOf = ({ name, uri }: TrackOwner): string => name || uri.split('@')[0] || 'contact';

/** "nuvra-track-Anna_Maria-20260305-120000.kml" */
export function trackFileName(owner: TrackOwner, startedAt: number): string {
  // Each run of other characters becomes one underscore, so "Anna Maria (work)" turns into
  // "Anna_Maria_work_" and no slash can lead the path into another folder.
  const name =
    nameOf(owner)
      .replace(/[^\w.-]+/g, '_')
      .slice(0, 40) || 'contact';
  // An empty stamp is filtered out, so that a trail without a start time leaves no dash before the
  // extension.
  return `${['nuvra-track', name, stampOf(startedAt)].filter(Boolean).join('-')}.kml`;
}

function stampOf(time: number): string {
  // Written as a negation so that NaN is turned away along with zero and negative times.
  if (!(time > 0) || !Number.isFinite(time)) return '';
  const date = new Date(time);
  const two = (...parts: number[]): string => parts.map(twoDigits).join('');
  // Months count from zero, hence the 1; day and time are in the phone's own time zone.
  const day = two(date.getFullYear(), date.getMonth() + 1, date.getDate());
  return `${day}-${two(date.getHours(), date.getMinutes(), date.getSeconds())}`;
}

/** As a file, into another app. */
export async function exportTrack({ notify, owner, trail }: Track): Promise<void> {
  if (trail.length < 2) return notify('No track to export yet');
  const name = trackFileName(owner, trail[0]!.timestamp);
  const path = `${phone.files.caches}/${name}`;
  // A failed write ends the export with a notice. Opening has its own `try` below, since its
  // failure can still lead to sharing the file already written.
  try {
    await phone.files.writeText(path, trackKml(trail, `Track with ${nameOf(owner)}`));
  } catch (error) {
    timestampedLog('[location] the track can not be written:', (error as Error).message);
    return notify('Could not export track');
  }
  try {
    await phone.sharing.view(path, { showOpenWithDialog: true });
    timestampedLog('[location] exported track (open-with)', name, `points=${trail.length}`);
  } catch (error) {
    const why = (error as Error).message;
    if (isWithoutApp(why)) await shareTrack(path, name);
    else timestampedLog('[location] nothing opens the track:', why);
  }
}

async function shareTrack(path: string, name: string): Promise<void> {
  const url = path.startsWith('file://') ? path : `file://${path}`;
  try {
    await phone.sharing.share({ title: 'Export track', subject: name, filename: name, type: KML, url });
  } catch (error) {
    const why = (error as Error).message;
    // An error with these words is passed over in silence; others go to the log, and none reaches
    // the caller.
    if (!why.includes('did not share')) timestampedLog('[location] the track was not shared:', why);
  }
}

/** As a walk, in the phone's map app. */
export async function openTrackInMaps({ notify, trail }: Track): Promise<void> {
  if (trail.length < 2) return notify('No track to open yet');
  const isIos = phone.device.os === 'ios';
  try {
    await phone.app.open(isIos ? walkOnIos(trail) : walk(trail));
  } catch (error) {
    timestampedLog('[location] no app for directions:', (error as Error).message);
    notify(`Could not open ${isIos ? 'Apple Maps' : 'Google Maps'}`);
  }
}

const place = ({ latitude, longitude }: TrailPoint): string => `${latitude.toFixed(6)},${longitude.toFixed(6)}`;

function walkOnIos(trail: readonly TrailPoint[]): string {
  // Just the two ends are passed on here; the points between them are left out.
  const [from, to] = [trail[0]!, trail.at(-1)!].map((point) => encodeURIComponent(place(point)));
  return `${mapServices.iosMap}/?saddr=${from}&daddr=${to}&dirflg=w`;
}

export function walk(trail: readonly TrailPoint[]): string {
  const between = trail.slice(1, -1);
  const count = Math.min(MAX_WAYPOINTS, between.length);
  // Picks evenly spread points in their order: 18 points between the ends give places 0, 2, 4, 6,
  // 9, 11, 13 and 15. With eight or fewer, each is taken once.
  const waypoints = Array.from({ length: count }, (_, index) => between[Math.floor((index * between.length) / count)]!);
  const parts = [
    'api=1',
    'travelmode=walking',
    `origin=${encodeURIComponent(place(trail[0]!))}`,
    `destination=${encodeURIComponent(place(trail.at(-1)!))}`,
  ];
  // With two points in the trail there is nothing between them, and the parameter is left out
  // altogether.
  if (count > 0) parts.push(`waypoints=${encodeURIComponent(waypoints.map(place).join('|'))}`);
  return `${mapServices.map}/dir/?${parts.join('&')}`;
}
