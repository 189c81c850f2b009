import { expect, test } from 'vitest';
import { text } from '../../../test/chatOnPhone';
import { LOCATION } from '../../foundation/contentTypes';
import type { LocationPayload } from '../../location/payload';
import { withNewestPlaces } from './sharedPlaces';

const bridge = { latitude: 52.3, longitude: 4.7 };
const at = (timestamp: number, more = {}): LocationPayload => ({
  action: 'location',
  timestamp,
  value: { latitude: 52.37, longitude: 4.89, timestamp },
  ...more,
});

test('the bubble of a shared place carries the newest position, and what was agreed with it', () => {
  const bubble = text(1, { contentType: LOCATION, metadata: { meeting_request: true, destination: bridge } });
  const other = text(2);
  const newest = at(3000, { peerCoords: { latitude: 52, longitude: 4.5 }, ended: true, endedReason: 'met' });
  const sealed = { action: 'location', value: {} } as LocationPayload;
  const records: LocationPayload[] = [newest, at(1000), { action: 'location_stop', timestamp: 9000 }, sealed];
  const [place, same] = withNewestPlaces([bubble, other], { m1: records });
  expect(place).toMatchObject({
    text: '3000|52.0000,4.5000|E:met',
    metadata: { ...newest, meeting_request: true, destination: bridge },
  });
  expect(same).toBe(other);
});
