import { expect, test } from 'vitest';
import { text } from '../../../test/chatOnPhone';
import { LOCATION } from '../../foundation/contentTypes';
import { withNewestPlaces } from './sharedPlaces';

const at = (timestamp: number, more = {}): Record<string, unknown> => ({
  action: 'location',
  timestamp,
  value: { latitude: 52.37, longitude: 4.89, timestamp },
  ...more,
});

test('the bubble of a shared place carries the newest position, and what was agreed with it', () => {
  const bubble = text(1, { contentType: LOCATION, metadata: { meeting_request: true, destination: 'the bridge' } });
  const other = text(2);
  const newest = at(3000, { peerCoords: { latitude: 52, longitude: 4.5 }, ended: true, endedReason: 'met' });
  const records = [newest, at(1000), { action: 'label', timestamp: 9000 }, { action: 'location', value: {} }];
  const [place, same] = withNewestPlaces([bubble, other], { m1: records });
  expect(place).toMatchObject({
    text: '3000|52.0000,4.5000|E:met',
    metadata: { ...newest, meeting_request: true, destination: 'the bridge' },
  });
  expect(same).toBe(other);
});
