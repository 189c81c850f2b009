import { expect, test, vi } from 'vitest';
import { befriend, type Handset, openTown, say } from './kit';
import { addressOf, keysOf, PASSWORD } from './kit/people';
import { atHome, notesIn, north, openChat, placesIn, reaches, share, trackIn, twoFriends, walkTo } from './places';

/** The app will know of the share after its next start. */
async function isStored({ address, nuvra }: Handset): Promise<void> {
  const kept = async (): Promise<unknown> => (await nuvra._readAppStateNamespace(address, 'location'))['shares'];
  await reaches(async () => Object.keys((await kept()) ?? {})).toHaveLength(1);
  await nuvra._forceFlushAppState(address);
}

const STARTED = '📍 alice started sharing live location';
const STOPPED = '📍 alice stopped sharing live location';

test('a friend sees where somebody walks, and nobody else does', async () => {
  const log = vi.spyOn(console, 'log');
  const { alice, bob } = await twoFriends();
  await share(alice);
  await reaches(() => notesIn(bob)).toEqual([STARTED]);
  walkTo(alice, north(80));
  await reaches(() => trackIn(bob).at(-1)?.value?.latitude).toBeCloseTo(north(80).latitude, 5);
  expect([placesIn(bob), placesIn(alice)]).toEqual([placesIn(alice), [expect.any(String)]]);
  expect(bob.nuvra.state.incomingLocationShareUris).toEqual({ [alice.address]: true });
  expect(alice.nuvra.state.shareRows).toMatchObject([{ uri: bob.address, type: 'share', kind: 'fixed', owned: true }]);
  expect(alice.phone.view().isFollowed).toBe(true);

  alice.nuvra._locationEngine.stopLocationSharing(bob.address);
  await reaches(() => notesIn(bob)).toEqual([STARTED, STOPPED]);
  await reaches(() => trackIn(bob).every(({ ended }) => ended)).toBe(true);
  await reaches(() => notesIn(alice)).toEqual(['📍 Stopped sharing live location']);
  expect([alice.nuvra.state.shareRows, bob.nuvra.state.incomingLocationShareUris]).toEqual([[], {}]);
  expect(alice.phone.view().isFollowed).toBe(false);
  expect(JSON.stringify(log.mock.calls)).not.toMatch(/52\.3[67]\d/);

  const track = trackIn(bob);
  bob.nuvra.selectContact(null);
  bob.nuvra.selectChatContact(alice.address);
  await reaches(() => trackIn(bob)).toHaveLength(track.length);
  expect([placesIn(bob), trackIn(bob).at(-1)]).toMatchObject([placesIn(alice), { ended: true, endedReason: 'ended' }]);

  const ticks = (): unknown => {
    const { received, sent } = alice.nuvra.state.contactMessages.find(({ _id }) => _id === placesIn(alice)[0])!;
    return { received, sent };
  };
  await reaches(ticks).toEqual({ received: true, sent: true });
  await openChat(alice, { address: 'echo@alpha.test' });
  await openChat(alice, bob);
  expect(ticks()).toEqual({ received: true, sent: true });
});

test('the end of a share reaches the other side, though the server was too busy for it and for the way', async () => {
  const { alice, bob, town } = await twoFriends();
  await share(alice);
  await reaches(() => trackIn(bob)).toHaveLength(1);
  await town.server.controls.disturbRequests({ request: 'account-send-message', reason: '429 Too many requests' });
  for (const meters of [100, 200, 300]) {
    walkTo(alice, north(meters));
    await reaches(() => trackIn(alice).at(-1)?.value?.latitude).toBeCloseTo(north(meters).latitude, 5);
  }
  alice.nuvra._locationEngine.stopLocationSharing(bob.address);
  const waiting = `select related_action from messages where pending = 1`;
  await reaches(async () => (await alice.nuvra.ExecuteQuery(waiting)).rows.length).toBe(1);
  await town.server.controls.calmDown();
  await expect.poll(() => notesIn(bob), { timeout: 5000 }).toEqual([STARTED, STOPPED]);
});

test('a share that answers a question begins below it', async () => {
  const { alice, bob } = await twoFriends();
  await say(bob, alice.address, 'Where are you?');
  await reaches(() => alice.nuvra.state.contactMessages).toHaveLength(1);
  await share(alice);
  await reaches(() => notesIn(bob)).toEqual([STARTED]);
  const ids = bob.nuvra.state.contactMessages.map(({ _id, text }) => (_id === placesIn(bob)[0] ? 'place' : text));
  expect(ids).toEqual(['place', expect.stringContaining(STARTED), 'Where are you?']);
});

test.each([
  ['right', 0],
  ['20 s ahead', 20_000],
])('whoever shares until they return is seen once more when they are back (clock of the other: %s)', async (_, ms) => {
  const { alice, bob, town } = await twoFriends();
  await town.server.controls.injectMessage({
    sender: bob.address,
    receiver: alice.address,
    contentType: 'text/plain',
    content: 'Take care',
    timestamp: new Date(Date.now() + ms).toISOString(),
  });
  await reaches(() => alice.nuvra.state.contactMessages).toHaveLength(1);
  await share(alice, { kind: 'untilIReturn' });
  for (const meters of [150, 60]) {
    walkTo(alice, north(meters));
    await reaches(() => trackIn(bob).at(-1)?.value?.latitude).toBeCloseTo(north(meters).latitude, 5);
  }
  await reaches(() => trackIn(bob).at(-1)?.endedReason).toBe('returned');
  await reaches(() => trackIn(alice).at(-1)?.endedReason).toBe('returned');
  expect([notesIn(alice), notesIn(bob)]).toEqual([[], [STARTED]]);
});

test('whoever sets off from an underground car park is looked for as soon as they are outside', async () => {
  const { alice, bob } = await twoFriends();
  await alice.nuvra.setAccountSetting('location.tickIntervalSec', 3600);
  alice.phone.setPosition({ ...north(900), accuracy: 1500 });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  await share(alice, { kind: 'untilIReturn' });
  await reaches(() => trackIn(bob)).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(30_000);
  walkTo(alice, north(40));
  await vi.advanceTimersByTimeAsync(5000);
  await reaches(() => trackIn(bob).at(-1)?.value).toMatchObject(north(40));
});

test('a pause hides the way, but not where it goes on', async () => {
  const { alice, bob } = await twoFriends();
  await share(alice);
  const [id] = placesIn(alice);
  expect(alice.nuvra.pauseLocationShare(bob.address, id!)).toBe(true);
  expect(alice.nuvra.state.shareRows).toMatchObject([{ paused: true }]);
  walkTo(alice, north(500));
  await new Promise((given) => setTimeout(given, 600)); // some ticks
  walkTo(alice, north(700));
  expect(alice.nuvra.resumeLocationShare(bob.address, id!, {})).toBe(true);
  const way = (): number[] => trackIn(bob).map(({ value }) => Math.round((value!.latitude - 52.37) * 111_195));
  await reaches(way).toContain(700);
  expect(way()).not.toContain(500);
  expect(notesIn(alice)).toContain('▶️ Live location sharing resumed');
});

test('a share that ends while the phone sleeps shows nothing of where it wakes up', async () => {
  const { alice, bob } = await twoFriends();
  await share(alice);
  await reaches(() => notesIn(bob)).toEqual([STARTED]);
  vi.useFakeTimers({ toFake: ['Date'], shouldAdvanceTime: true, now: Date.now() + 3 * 60 * 60 * 1000 }); // no timer has noticed yet
  walkTo(alice, north(400));
  await reaches(() => trackIn(bob).at(-1)?.endedReason).toBe('expired');
  expect(trackIn(bob).every(({ value }) => value!.latitude < north(400).latitude)).toBe(true);
  expect([alice.nuvra.state.shareRows, notesIn(alice)]).toEqual([[], ['📍 Live location sharing expired']]);
});

test.each(['android', 'ios'] as const)('whose phone (%s) no longer finds where they are reads it once', async (os) => {
  const town = await openTown();
  const carol = await atHome(town, 'carol', { os });
  const alice = await atHome(town, 'alice');
  await befriend(carol, 'alice');
  await openChat(carol, alice);
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true });
  await share(carol);
  for (const isLost of [true, false, true]) {
    carol.phone.loseSatellites(isLost);
    for (let second = 0; second < 150; second += 1) await vi.advanceTimersByTimeAsync(1000);
    await reaches(() => notesIn(carol)).toEqual([
      "📍 Your position can't be found. Nothing new is shared until it is.",
    ]);
  }
});

test('a share lasts no longer because the clock is set back', async () => {
  const { alice, bob } = await twoFriends();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true });
  alice.phone.setPermission('location-always', 'denied');
  const starting = alice.nuvra._locationEngine.startLocationSharing(bob.address, 60_000, '1 minute');
  const question = await alice.phone.whenAsked('alert');
  vi.advanceTimersByTime(5000);
  alice.phone.answer(question, 1); // "Start anyway"
  await starting;
  vi.setSystemTime(Date.now() - 3_600_000);
  vi.advanceTimersByTime(60_000);
  await reaches(() => alice.nuvra.state.shareRows).toEqual([]);
});

test.each(['in the tunnel', 'just as the line is back'])(
  'a walk through a tunnel arrives whole when it ends %s, and is over',
  async (where) => {
    const { alice, bob } = await twoFriends();
    const lastOf = (of: typeof alice): number | undefined => trackIn(of).at(-1)?.value?.latitude;
    alice.loseNetwork();
    await expect.poll(() => alice.nuvra.state.registrationState).toBe('failed');
    await share(alice);
    for (const meters of [100, 200]) {
      walkTo(alice, north(meters));
      await reaches(() => lastOf(alice)).toBeCloseTo(north(meters).latitude, 5);
    }
    if (where === 'just as the line is back') {
      alice.regainNetwork();
      await reaches(() => alice.nuvra.canSend()).toBe(true);
    }
    alice.nuvra._locationEngine.stopLocationSharing(bob.address);
    alice.regainNetwork();
    await reaches(() => notesIn(bob)).toEqual([STARTED, STOPPED]);
    const places = (of: typeof alice): unknown[] => trackIn(of).map(({ ended, value }) => [value, ended]);
    await reaches(() => places(bob)).toEqual(places(alice));
    expect(trackIn(bob).length).toBeGreaterThan(2);
  },
);

test('a share outlives the app: it is listed at once, and goes on by itself', async () => {
  const { alice, bob } = await twoFriends();
  await share(alice, { kind: 'untilIReturn' });
  walkTo(alice, north(200));
  await reaches(() => trackIn(bob).at(-1)?.value?.latitude).toBeCloseTo(north(200).latitude, 5);
  await isStored(alice);
  alice.kill();
  walkTo(alice, north(300));
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  await alice.open();
  await alice.registered();
  await reaches(() => alice.nuvra.state.shareRows).toMatchObject([{ uri: bob.address, kind: 'untilIReturn' }]);
  expect(trackIn(bob).at(-1)?.value?.latitude).toBeCloseTo(north(200).latitude, 5);
  vi.advanceTimersByTime(8000);
  await reaches(() => trackIn(bob).at(-1)?.value?.latitude).toBeCloseTo(north(300).latitude, 5);
  walkTo(alice, north(50));
  await reaches(() => trackIn(bob).at(-1)?.endedReason).toBe('returned');
  expect([notesIn(bob), placesIn(bob)]).toEqual([[STARTED], [expect.any(String)]]);
});

test.each([
  ['before the first position is stored', '_storeOwnPosition'],
  ['right after the first position has left', null],
] as const)('a share whose app ends %s has one bubble', async (_, neverDone) => {
  const { alice, bob } = await twoFriends();
  const storing = neverDone && vi.spyOn(alice.nuvra, neverDone).mockReturnValue(new Promise(() => undefined));
  const { _locationEngine: engine } = alice.nuvra;
  await engine.startLocationSharing(bob.address, 7_200_000, '2 hours', { opened: engine._persistActiveShares });
  if (storing) await reaches(() => storing.mock.calls.length).toBeGreaterThan(0);
  else await reaches(() => placesIn(bob)).toHaveLength(1);
  if (storing) await engine._persistActiveShares();
  alice.kill();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true });
  await alice.open();
  await alice.registered();
  vi.advanceTimersByTime(8000);
  walkTo(alice, north(300));
  await reaches(() => trackIn(bob).at(-1)?.value).toMatchObject(north(300));
  expect(placesIn(bob)).toHaveLength(1);
});

test('what has ended stays so when the app ends at once', async () => {
  const { alice, bob } = await twoFriends();
  await share(alice);
  await isStored(alice);
  vi.useFakeTimers({ toFake: ['setTimeout'] }); // nothing that waits for a moment is written any more
  alice.nuvra._locationEngine.stopLocationSharing(bob.address);
  const stored = async (): Promise<unknown> => {
    const { rows } = await alice.nuvra.ExecuteQuery('select app_state from accounts', []);
    return (JSON.parse(String(rows.item(0)['app_state'])) as { location: { shares: unknown } }).location.shares;
  };
  for (let look = 0; look < 100 && Object.keys((await stored()) ?? {}).length > 0; look += 1);
  expect(await stored()).toEqual({});
});

test('signing out tells everybody first, also of shares that have not gone on yet', async () => {
  const { alice, bob } = await twoFriends();
  await share(alice);
  await reaches(() => notesIn(bob)).toEqual([STARTED]);
  await isStored(alice);
  alice.kill();
  await alice.open();
  await alice.registered();
  await reaches(() => alice.nuvra.state.shareRows).toHaveLength(1);
  alice.nuvra.logout();
  await reaches(() => notesIn(bob)).toEqual([STARTED, STOPPED]);
  await reaches(() => alice.nuvra.state.accountId).toBe('');
  expect(alice.nuvra.state.shareRows).toEqual([]);
});

test('whoever ends a share and signs out at once is not seen any longer', async () => {
  const { alice, bob } = await twoFriends();
  await share(alice);
  await reaches(() => notesIn(bob)).toEqual([STARTED]);
  alice.nuvra._locationEngine.stopLocationSharing(bob.address);
  alice.nuvra.logout();
  await reaches(() => notesIn(bob)).toEqual([STARTED, STOPPED]);
  expect(bob.nuvra.state.incomingLocationShareUris).toEqual({});
});

test('whoever changes accounts, and signs out while others are still told of the end of a share, stays out', async () => {
  const { alice } = await twoFriends();
  await share(alice);
  void alice.nuvra.switchAccount(addressOf('carol'), PASSWORD);
  alice.nuvra.logout();
  await alice.shows('Sign in to continue');
  await alice.nuvra._sleep(100); // the other account would be on its way in by then
  expect(alice.nuvra).toMatchObject({ _switchInProgress: false, signOut: true });
});

test.each<[string, (alice: Handset) => unknown]>([
  ['signs out', ({ nuvra }) => nuvra.logout()],
  ['changes accounts', ({ nuvra }) => nuvra.switchAccount(addressOf('carol'), PASSWORD)],
  [
    'loses the app',
    (alice) => {
      alice.kill();
      return alice.open();
    },
  ],
])(
  'whoever deletes their account, and %s while others are still told of the end of a share, has deleted it',
  async (_, leave) => {
    const { alice } = await twoFriends();
    await share(alice);
    void alice.nuvra.deleteAccount();
    await leave(alice);
    await alice.shows('Sign in to continue');
    const left = async (): Promise<number> => (await alice.nuvra.ExecuteQuery('select 1 from accounts')).rows.length;
    await reaches(left).toBe(0);
    expect(alice.nuvra).toMatchObject({ _switchInProgress: false, state: { accountId: '' } });
  },
);

test.each(['android', 'ios'] as const)('a phone (%s) that takes the permission away ends the share', async (os) => {
  const town = await openTown();
  const carol = await atHome(town, 'carol', { os });
  const alice = await atHome(town, 'alice');
  await befriend(carol, 'alice');
  await openChat(carol, alice);
  await openChat(alice, carol);
  await share(carol);
  await reaches(() => placesIn(alice)).toHaveLength(1);
  for (const permission of ['location', 'location-always'] as const) carol.phone.setPermission(permission, 'blocked');
  await reaches(() => trackIn(alice).at(-1)?.ended).toBe(true);
  await reaches(() => carol.phone.view().notifications).toMatchObject([{ title: 'Live location stopped' }]);
  await reaches(() => notesIn(carol)).toEqual(['📍 Live location sharing stopped']);
});

test('without a key for the contact the share ends, and they hear of neither', async () => {
  const town = await openTown({ withoutKeys: ['bob'] });
  const [alice, bob] = [await atHome(town, 'alice'), await town.newPhone('bob')];
  vi.spyOn(bob.platform.pgp, 'generate').mockReturnValue(new Promise(() => undefined));
  await bob.nuvra.handleSignIn(bob.address, PASSWORD);
  await bob.registered();
  await openChat(alice, bob);
  await openChat(bob, alice);
  await alice.nuvra._locationEngine.startLocationSharing(bob.address, 60_000, '1 minute');
  await reaches(() => notesIn(alice)).toEqual(['Cannot share location: no encryption key for this contact']);
  expect([alice.nuvra.state.shareRows, placesIn(alice)]).toEqual([[], []]);
  await say(alice, bob.address, 'hello');
  await reaches(() => bob.nuvra.state.contactMessages.map(({ text }) => text)).toEqual(['hello']);
});

test('whoever gets another key on their tablet reads on their phone that it shares no more', async () => {
  const { alice, bob, town } = await twoFriends();
  const tablet = await town.signIn('alice', { phone: 'tablet' });
  await share(alice);
  await reaches(() => placesIn(bob)).toHaveLength(1);
  alice.nuvra.selectContact(null);
  await tablet.nuvra.restorePrivateKey(keysOf('mallory'));
  await reaches(() => alice.phone.view().notifications).toMatchObject([{ title: 'Live location stopped' }]);
  await openChat(alice, bob);
  await reaches(() => notesIn(alice)).toEqual(['Cannot share location: no encryption key for this contact']);
});

test('what was asked about places before anybody signed in keeps no share from running', async () => {
  const town = await openTown();
  const { address, nuvra } = await town.newPhone('alice');
  expect(nuvra._locationEngine.owned.lasts).toBe(false);
  await nuvra.handleSignIn(address, PASSWORD);
  expect(nuvra._locationEngine.owned.lasts).toBe(true);
});
