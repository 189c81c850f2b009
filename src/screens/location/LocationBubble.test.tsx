import { afterEach, expect, test, vi } from 'vitest';
import { text } from '../../../test/chatOnPhone';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import { LOCATION } from '../../foundation/contentTypes';
import { statusOf, titleOf } from './bubbleTexts';
import { LocationBubble, type LocationBubbleProps } from './LocationBubble';
import type { LocationBubbleRecord } from './locationRecord';
import { LocationSharingContext } from './LocationSharingContext';

let screen: Drawn;
afterEach(() => screen?.leave());

const HOME = { latitude: 52.37, longitude: 4.9 };
const record = { value: HOME, uri: 'bob@alpha.test', messageId: 'walk' };
const now = Date.now();
const MINUTE = 60_000;
const trail = [0, 1, 2].map((minute) => ({ latitude: 52.37 + minute / 1000, longitude: 4.9, timestamp: now + minute }));

const bubble = (more: Partial<LocationBubbleProps> = {}): LocationBubbleProps => ({
  currentMessage: text(2, { contentType: LOCATION }),
  metadata: record,
  ownerName: 'Alice',
  peerName: 'Bob',
  ...more,
});

test.each<[string, LocationBubbleRecord, string, string]>([
  ['runs', { expires: now + 90 * MINUTE }, 'Sharing location', 'Expires in 1h 30m'],
  ['was shared once', { one_shot: true }, 'Current location', ''],
  ['has run out', { expires: now - 1 }, 'Location (expired)', 'Sharing ended'],
  ['was stopped', { ended: true, endedReason: 'user' }, 'Sharing location', 'Ended'],
  ['came home', { ended: true, endedReason: 'returned' }, 'Sharing location', 'Returned'],
  [
    'came home at two',
    { ended: true, endedReason: 'returned', endedAt: new Date(2026, 2, 5, 14, 5).getTime() },
    'Sharing location',
    'Returned at 2:05 PM',
  ],
  ['is a meeting', { role: 'inviter' }, 'Meeting session', ''],
  ['is over', { role: 'inviter', ended: true, meetOutcome: 'succeeded' }, 'Meet-up succeeded', 'Meet-up succeeded'],
])('a share that %s says so', (_, about, title, status) => {
  const facts = { record: about, isIncoming: false, isLastKnown: false, isStopped: false, now };
  expect([titleOf(facts), statusOf(facts)]).toEqual([title, status]);
});

test('the user stops a share where it shows, and it has ended at once', async () => {
  const stopLocationSharing = vi.fn();
  const sharing = { hasStoppableSessionForBubble: () => true, stopLocationSharing };
  screen = await drawOnPhone(
    <LocationSharingContext value={sharing}>
      <LocationBubble {...bubble()} />
    </LocationSharingContext>,
  );
  await screen.press('Stop sharing location');
  expect(stopLocationSharing).toHaveBeenCalledExactlyOnceWith('bob@alpha.test', {
    sessionId: 'walk',
    meet: false,
    reason: 'user',
  });
  expect([screen.text().includes('Ended'), screen.find('Stop sharing location')]).toEqual([true, null]);
  // Where nobody shares, the map is all there is.
  await screen.draw(<LocationBubble {...bubble()} />);
  expect([screen.find('Stop sharing location'), screen.find('Zoom in')]).toEqual([null, expect.anything()]);
});

test('a way can be gone along, and the way back shows everything again', async () => {
  screen = await drawOnPhone(<LocationBubble {...bubble({ trail })} />);
  expect(screen.text()).toMatch(/Latest: .*  •  3 points/);
  const press = (key: string): Promise<void> =>
    screen.settle(() =>
      screen.find('Point of the track')!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true })),
    );
  await press('ArrowLeft');
  expect(screen.text()).toContain('point 2/3');
  expect(screen.find('Point of the track')!.getAttribute('aria-valuenow')).toBe('50');
  await press('ArrowLeft');
  expect(screen.text()).toContain('point 1/3');
  await screen.press('Restore initial map view');
  expect(screen.text()).toContain('3 points');
  expect(screen.find('Point of the track')!.getAttribute('aria-valuenow')).toBe('100');
});

test('a place that can no longer be read is the last known one, and one that stands for another stays here', async () => {
  screen = await drawOnPhone(<LocationBubble {...bubble()} />);
  await screen.draw(<LocationBubble {...bubble({ metadata: { uri: 'bob@alpha.test' } })} />);
  expect(screen.text()).toContain('Last known location');
  await screen.draw(<LocationBubble {...bubble({ metadata: { ...record, privacyDeferred: true } })} />);
  expect(screen.find('Open shared location in Maps')).toBeNull();
});
