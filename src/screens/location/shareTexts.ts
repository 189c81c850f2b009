/*
 * Puts together the English sentences shown with a location share. Each disclaimer begins with the
 * same statement on encryption and goes on with when the share ends and what becomes of its data.
 * One chooses its text by the kind of share, one is for a person answering a request, and the one
 * for meetings takes its end time from the expiry formatter. Nothing is kept between calls, but
 * the formatter reads the clock when no current time is passed.
 */
import type { EffectiveShare } from './shareChoice';

const SEALED = 'Location data is encrypted end-to-end between devices, no intermediary server can decrypt it.';
const HOUR_MS = 3_600_000;

/** What the user agrees to with a share. */
export function disclaimerOf({ durationMs, kind }: EffectiveShare): string {
  // Whole hours, rounded to the nearest: 3,600,000 ms reads "1 hour" and 5,400,000 ms, an hour and
  // a half, reads "2 hours".
  const hours = Math.round(durationMs / HOUR_MS);
  switch (kind) {
    case 'meetingRequest':
      return `${SEALED} Sharing can be stopped at any time by clicking on the location icon. It also stops automatically once you meet, or after ${hours} hour${hours === 1 ? '' : 's'} — whichever comes first. Location data will be destroyed on both devices after meetup.`;
    case 'untilIReturn':
      // The 8 hours are fixed text here: `durationMs` has no influence on this sentence.
      return `${SEALED} Sharing starts immediately and stops automatically when you return to where you started, or after 8 hours — whichever comes first. You can also stop it at any time by clicking on the location icon.`;
    case 'once':
      return `${SEALED} A single GPS fix is sent and not updated afterwards. The location data can be deleted from both devices.`;
    default:
      return `${SEALED} Sharing can be stopped at any time by clicking on the location icon. Only the last learned GPS position is stored in the devices for maximum 30 days. The location data can be deleted from both devices.`;
  }
}

/** "today at 14:05", "tomorrow at 09:30", "5/3/2026 at 09:30"; empty for no time. */
export function formatExpiry(expiresAt: number | null, now = new Date()): string {
  if (typeof expiresAt !== 'number') return '';
  const expiry = new Date(expiresAt);
  const time = expiry.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });
  // Counted in calendar days, not by adding 24 hours, so a change of the clock does no harm; day
  // 32 of a month rolls over into the next.
  const tomorrow = new Date(now.getFullYear(), now.getMonth(), now.getDate() + 1);
  if (expiry.toDateString() === now.toDateString()) return `today at ${time}`;
  if (expiry.toDateString() === tomorrow.toDateString()) return `tomorrow at ${time}`;
  return `${expiry.toLocaleDateString()} at ${time}`;
}

export function meetingDisclaimer(expiresAt: number | null): string {
  const expiry = formatExpiry(expiresAt);
  // An empty expiry adds nothing, not even its leading space, so the sentence then reads "will
  // automatically stop, and all data".
  return `${SEALED} Sharing can be stopped at any time by clicking on the location icon. The sharing will automatically stop${expiry && ` ${expiry}`}, and all data will be removed from both devices after meeting.`;
}

/** For whoever answers where they are. */
export function answerDisclaimer(
  { kind, periodLabel }: Pick<EffectiveShare, 'kind' | 'periodLabel'>,
  name: string,
): string {
  const what =
    kind === 'once'
      ? 'A single GPS fix will be sent and not updated afterwards.'
      : `Your location will be sent to ${name} for ${periodLabel}, then sharing stops on its own. You can stop it earlier at any time.`;
  return `${SEALED} ${what} The location data can be deleted from both devices.`;
}
