/** How far the clocks of a zone are ahead of UTC at an instant, in milliseconds. */
function offsetOf(zone: string, at: number): number {
  const fields = new Intl.DateTimeFormat('en-US', {
    timeZone: zone,
    hourCycle: 'h23',
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
    hour: 'numeric',
    minute: 'numeric',
    second: 'numeric',
  }).formatToParts(at);
  const part = (type: string): number => Number(fields.find((field) => field.type === type)?.value);
  const shown = Date.UTC(part('year'), part('month') - 1, part('day'), part('hour'), part('minute'), part('second'));
  return shown - Math.floor(at / 1000) * 1000;
}

/** The instant at which clocks of the zone show this date and time; null when there is none, or no such zone. */
export function dateInZone(text: string, zone: string): Date | null {
  const isoText = text.trim().replace(' ', 'T');
  if (/(?:Z|[+-]\d\d:?\d\d)$/.test(isoText)) return validDate(Date.parse(isoText));
  const asUtc = Date.parse(`${isoText}Z`);
  if (Number.isNaN(asUtc)) return null;
  try {
    const guess = asUtc - offsetOf(zone, asUtc);
    return validDate(asUtc - offsetOf(zone, guess)); // the clocks may have changed in between
  } catch {
    return null;
  }
}

const validDate = (time: number): Date | null => (Number.isNaN(time) ? null : new Date(time));
