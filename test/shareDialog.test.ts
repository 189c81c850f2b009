import { expect, test, vi } from 'vitest';
import { befriend, openTown } from './kit';
import { atHome, HOME, notesIn, openChat, placesIn, reaches, share, TWO_HOURS, twoFriends } from './places';

test('a place goes to whom the dialog was opened for, whatever chat is open by then', async () => {
  const { alice, bob, town } = await twoFriends();
  const carol = await atHome(town, 'carol');
  await befriend(alice, 'carol');
  await befriend(carol, 'alice');
  const { _locationEngine: engine } = alice.nuvra;
  for (const kind of ['once', 'fixed', 'meetingRequest'] as const) {
    engine.showShareLocationModal();
    await reaches(() => alice.nuvra.state.shareDialog.userLocation).toMatchObject(HOME);
    await openChat(alice, carol); // through a notice
    await engine.onShareLocationConfirmed({ ...TWO_HOURS, kind });
    engine.hideShareLocationModal();
    await openChat(alice, bob);
  }
  await reaches(() => placesIn(bob)).toHaveLength(3);
  await openChat(carol, alice);
  expect([placesIn(carol), notesIn(carol)]).toEqual([[], []]);
  expect(alice.nuvra.state.shareRows.map(({ uri }) => uri)).toEqual([bob.address, bob.address]);
});

test('whoever shares already, and wants to share from a call, is asked what, and can stop there', async () => {
  const { alice } = await twoFriends();
  await share(alice);
  alice.nuvra.shareLocationFromCall();
  expect(alice.nuvra.state.shareDialog).toMatchObject({ show: true, liveTypes: { share: true, meet: false } });
  expect(alice.nuvra.state.shareRows).toHaveLength(1);
  const stop = '[role="dialog"] [aria-label="Stop sharing location"]';
  await reaches(() => document.querySelector(stop)).toBeTruthy();
  document.querySelector<HTMLElement>(stop)!.click();
  await reaches(() => alice.nuvra.state).toMatchObject({ shareDialog: { show: false }, shareRows: [] });
});

test('who finds no position shares nothing, and is told', async () => {
  const alice = await atHome(await openTown(), 'alice');
  await befriend(alice, 'bob');
  await openChat(alice, { address: 'bob@alpha.test' });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'], shouldAdvanceTime: true });
  alice.phone.loseSatellites(true);
  const sharing = alice.nuvra._locationEngine.shareLocationOnce('bob@alpha.test');
  await reaches(() => notesIn(alice)).toEqual(['📍 Location will be shared as soon as it is acquired…']);
  for (const ms of [12_000, 6000]) await vi.advanceTimersByTimeAsync(ms);
  await sharing;
  await reaches(() => document.body.textContent).toContain('Location unavailable'); // dialogs stand beside the app
  expect([notesIn(alice), placesIn(alice)]).toEqual([[], []]);
});

test('a map shows where the user is only once they have agreed, to the app and on the phone', async () => {
  const town = await openTown();
  const alice = await town.signIn('alice');
  await befriend(alice, 'bob');
  const { nuvra } = alice;
  const invitation = { fromUri: 'bob@alpha.test', requestId: 'meeting', expiresAt: Date.now() + 60_000 };
  const place = (): unknown => nuvra.state.meetingRequestModal.userLocation;
  const findsNoPlace = async (): Promise<void> => {
    nuvra._openMeetingRequest(invitation);
    await new Promise((given) => setTimeout(given, 200));
    expect(place()).toBeNull();
    nuvra._closeMeetingRequestModal();
  };
  await findsNoPlace();
  nuvra._locationEngine.showShareLocationModal('bob@alpha.test');
  await reaches(() => nuvra.state.locationDisclosurePending).toBeTruthy();
  expect(nuvra.state.shareDialog.userLocation).toBeNull();
  nuvra.state.locationDisclosurePending!.onContinue();
  await reaches(() => nuvra.state.shareDialog.userLocation).toBeTruthy();
  nuvra._locationEngine.hideShareLocationModal();

  nuvra._openMeetingRequest(invitation);
  await reaches(place).toBeTruthy();
  nuvra._closeMeetingRequestModal();
  alice.phone.setPermission('location', 'denied');
  await findsNoPlace();
});
