import { afterEach, expect, test, vi } from 'vitest';
import { person } from '../../../test/chatOnPhone';
import { type Drawn, drawOnPhone } from '../../../test/drawOnPhone';
import type { ActiveShareRow } from '../../location/state';
import { ActiveLocationSharesModal, formatTimeLeft } from './ActiveLocationSharesModal';
import { LocationRequestModal, type LocationRequestForm } from './LocationRequestModal';
import { MeetingRequestModal } from './MeetingRequestModal';
import { type ShareLocationForm, ShareLocationModal } from './ShareLocationModal';

let screen: Drawn;
afterEach(() => screen?.leave());

const HOME = { latitude: 52.37, longitude: 4.9 };
const fix = { ...HOME, acquiredAt: 0 };
const nothing = (): void => undefined;

const form = (more: Partial<ShareLocationForm> = {}): ShareLocationForm & { show: boolean } => ({
  show: true,
  uri: 'bob@alpha.test',
  displayName: 'Bob',
  liveTypes: { meet: false, share: false },
  permissionLevel: 'always',
  meetMode: false,
  isCaregiver: false,
  selfShare: false,
  lastShareOption: null,
  userLocation: null,
  disclaimerSuppressed: false,
  meetDestination: null,
  meetDestinationStatus: null,
  myDisplayName: 'alice',
  defaultPrivacyRadiusMeters: 0,
  close: nothing,
  stop: null,
  onConfirm: vi.fn(async () => undefined),
  onRefreshPermissionLevel: nothing,
  onLocate: nothing,
  onSuppressDisclaimer: nothing,
  onPersistPrivacyRadius: nothing,
  onPersistShareOption: vi.fn(),
  ...more,
});

const isDisabled = (name: string): boolean => screen.find(name)!.getAttribute('aria-disabled') === 'true';

test('one position waits until there is one; the dialog looks for it again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] });
  const given = form({ onLocate: vi.fn() });
  screen = await drawOnPhone(<ShareLocationModal {...given} />);
  expect([screen.text().includes('Acquiring your location…'), isDisabled('Share location')]).toEqual([true, true]);
  await screen.settle(() => vi.advanceTimersByTime(41_000));
  expect(given.onLocate).toHaveBeenCalledTimes(2);
  vi.useRealTimers();
  await screen.draw(<ShareLocationModal {...given} userLocation={fix} />);
  await screen.press('Share location');
  expect(given.onConfirm).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ kind: 'once', manualOrigin: null, excludeOriginRadiusMeters: 0 }),
  );
  expect(given.onPersistShareOption).toHaveBeenCalledWith({ mode: 'once', selectedInterval: 0 });
});

test('at a place to meet, a hidden start stays hidden, whatever the phone allows', async () => {
  const meetDestination = { latitude: 52.3835, longitude: 4.9 }; // 1.5 km away
  const given = form({ meetMode: true, meetDestination, userLocation: fix, permissionLevel: 'whenInUse' });
  screen = await drawOnPhone(<ShareLocationModal {...given} />);
  expect(screen.text()).toContain('52.38350, 4.90000  •  1.5 km away');
  await screen.press('Privacy radius 2 km');
  expect(screen.text()).toContain('Your privacy zone covers the destination');
  expect(isDisabled('Share location')).toBe(true);
  expect(screen.find('Privacy radius 500 m')!.textContent).toBe('500 m'); // its name can be pressed as well
  await screen.press('Privacy radius 500 m');
  await screen.press('Share location');
  expect(given.onConfirm).toHaveBeenCalledExactlyOnceWith({
    kind: 'meetingRequest',
    durationMs: 28_800_000,
    periodLabel: 'until we meet',
    excludeOriginRadiusMeters: 500,
    manualOrigin: null,
  });
});

test('when a meeting becomes impossible, the tick moves to one position before anybody starts', async () => {
  const given = form({ userLocation: fix });
  screen = await drawOnPhone(<ShareLocationModal {...given} />);
  await screen.press('Until we meet');
  await screen.press('Privacy radius 2 km');
  await screen.draw(<ShareLocationModal {...given} permissionLevel="foregroundOnly" />);
  expect([screen.find('Once')!.getAttribute('aria-checked'), screen.find('Privacy radius 2 km')]).toEqual([
    'true',
    null,
  ]);
});

test('whoever closes a request has declined it', async () => {
  const [accept, decline, close] = [vi.fn(), vi.fn(), vi.fn()];
  const request = {
    show: true,
    fromUri: 'bob@alpha.test',
    fromName: 'Bob',
    expiresAt: null,
    policyAcknowledged: true,
    destination: HOME,
    disclaimerSuppressed: false,
    userLocation: null,
    myDisplayName: 'alice',
    defaultPrivacyRadiusMeters: 2000,
    close,
    onAccept: accept,
    onDecline: decline,
    onSuppressDisclaimer: nothing,
    onPersistPrivacyRadius: nothing,
  };
  screen = await drawOnPhone(<MeetingRequestModal {...request} />);
  expect(screen.text()).toContain('Would you like to share location with Bob until you meet?');
  await screen.press('Accept location sharing request');
  expect(accept).toHaveBeenCalledExactlyOnceWith({ excludeOriginRadiusMeters: 2000 });
  await screen.settle(() => screen.phone.controls.pressBack());
  expect([decline, close].map(({ mock }) => mock.calls.length)).toEqual([1, 2]);
});

test('somebody who sees the user can get one more position, and the next request is a new question', async () => {
  const onAccept = vi.fn();
  const request: LocationRequestForm = {
    fromUri: 'bob@alpha.test',
    fromName: null,
    requestId: 'one',
    policyAcknowledged: true,
    permissionLevel: 'always',
    plainShareLive: false,
    close: nothing,
    onAccept,
    onDecline: nothing,
  };
  screen = await drawOnPhone(<LocationRequestModal show {...request} />);
  await screen.press('8 hours');
  expect(screen.text()).toContain('Your location will be sent to bob@alpha.test for 8 hours');
  await screen.press('Share my location for 8 hours');
  expect(onAccept).toHaveBeenLastCalledWith({ durationMs: 28_800_000, periodLabel: '8 hours', kind: 'fixed' });
  await screen.draw(
    <LocationRequestModal show {...request} requestId="two" plainShareLive permissionLevel="whenInUse" />,
  );
  expect(screen.text()).toContain('You are already sharing your location with');
  expect(screen.text()).not.toContain('While Using');
  await screen.press('2 hours');
  await screen.press('Send my current location once');
  expect(onAccept).toHaveBeenLastCalledWith({ durationMs: 0, periodLabel: 'now', kind: 'once' });
});

const share = (uri: string, more: Partial<ActiveShareRow> = {}): ActiveShareRow => ({
  uri,
  sessionId: uri,
  type: 'share',
  expiresAt: null,
  owned: true,
  paused: false,
  kind: 'fixed',
  isSimulated: false,
  ...more,
});

test('one share is a summary, several are a list; what another device runs has no pause', async () => {
  const dialog = {
    show: true,
    filterUri: null,
    allContacts: [person('bob', { name: 'Bob' })],
    close: vi.fn(),
    stopShare: vi.fn(),
    stopAll: vi.fn(),
    pauseShare: vi.fn(),
    resumeShare: vi.fn(),
  };
  const [bob, carol] = [share('bob@alpha.test'), share('carol@alpha.test', { owned: false, type: 'meet' })];
  screen = await drawOnPhone(<ActiveLocationSharesModal {...dialog} rows={[bob]} />);
  expect(screen.text()).toContain('Sharing with Bob');
  await screen.press('Pause Sharing with Bob');
  expect([dialog.pauseShare.mock.calls, dialog.close.mock.calls]).toEqual([[[bob]], [[]]]);
  await screen.draw(<ActiveLocationSharesModal {...dialog} rows={[{ ...bob, paused: true }, carol]} />);
  expect(screen.text()).toContain('Bob  ·  Sharing  • paused');
  expect(
    ['Resume Sharing with Bob', 'Pause Meet-up with carol@alpha.test'].map((name) => screen.find(name) !== null),
  ).toEqual([true, false]);
  await screen.press('Stop Meet-up with carol@alpha.test');
  await screen.press('Stop all location sessions');
  expect([dialog.stopShare.mock.calls, dialog.stopAll.mock.calls, dialog.close.mock.calls.length]).toEqual([
    [[carol]],
    [[]],
    1,
  ]);
});

test.each([
  [7_507_000, '2h 5m left'],
  [243_000, '4m 03s left'],
  [500, '0s left'],
  [0, 'expiring…'],
])('%s ms are "%s"', (ms, text) => expect(formatTimeLeft(1000 + ms, 1000)).toBe(text));
