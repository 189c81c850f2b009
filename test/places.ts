import { expect, vi } from 'vitest';
import type { Coordinates } from '../src/foundation/mapLinks';
import type { ShareChoice } from '../src/location/LocationSharingManager';
import type { LocationPayload } from '../src/location/payload';
import { befriend, type Handset, type Name, openTown, type Town } from './kit';

/** Where everybody sets off. */
export const HOME = { latitude: 52.37, longitude: 4.9 };
const WAIT = { interval: 5 };

/** So many metres north of home. */
export const north = (meters: number): Coordinates => ({ ...HOME, latitude: HOME.latitude + meters / 111_195 });

export const walkTo = ({ phone }: Handset, place: Coordinates): void => phone.setPosition({ ...place, accuracy: 5 });

type PhoneChoice = Parameters<Town['signIn']>[1];

/** Signed in at home, where the phone reports often. Agrees to whatever the app asks about places. */
export async function atHome(town: Town, name: Name, choice?: PhoneChoice): Promise<Handset> {
  const handset = await town.signIn(name, choice);
  walkTo(handset, HOME);
  await handset.nuvra.setAccountSetting('disclaimers.locationPolicy', true);
  await handset.nuvra.setAccountSetting('location.tickIntervalSec', 0.2);
  return handset;
}

/** Done when its messages have been read: until then, the list may be emptied once more. */
export async function openChat({ nuvra }: Handset, { address }: Pick<Handset, 'address'>): Promise<void> {
  const getMessages = vi.spyOn(nuvra, 'getMessages');
  nuvra.selectChatContact(address);
  await reaches(() => getMessages.mock.settledResults.length).toBeGreaterThan(0);
  getMessages.mockRestore();
}

/** Two who know each other, each with the other's chat open. */
export async function twoFriends(town?: Town): Promise<{ town: Town; alice: Handset; bob: Handset }> {
  const place = town ?? (await openTown());
  const alice = await atHome(place, 'alice');
  const bob = await atHome(place, 'bob');
  await befriend(alice, 'bob');
  await befriend(bob, 'alice');
  await openChat(alice, bob);
  await openChat(bob, alice);
  return { town: place, alice, bob };
}

export const TWO_HOURS: ShareChoice = {
  kind: 'fixed',
  durationMs: 7_200_000,
  periodLabel: '2 hours',
  excludeOriginRadiusMeters: 0,
};

/** As the dialog's "Start" does it, in the open chat. */
export async function share({ nuvra }: Handset, choice: Partial<ShareChoice> = {}): Promise<void> {
  nuvra._locationEngine.showShareLocationModal();
  await expect.poll(() => nuvra.state.shareDialog.permissionLevel, WAIT).toBeTruthy();
  await nuvra._locationEngine.onShareLocationConfirmed({ ...TWO_HOURS, ...choice });
  nuvra._locationEngine.hideShareLocationModal();
}

/** The app's lines in the open chat, oldest first, without their times. */
export const notesIn = ({ nuvra }: Handset): string[] =>
  nuvra.state.contactMessages
    .filter(({ system }) => system)
    .map(({ text }) => String(text).replace(/ at \d.*/, ''))
    .reverse();

/** Bubbles of places in the open chat: their ids. */
export const placesIn = ({ nuvra }: Handset): string[] =>
  nuvra.state.contactMessages.filter(({ contentType }) => contentType.includes('location')).map(({ _id }) => _id);

/** The positions under the newest bubble of a place, oldest first. */
export const trackIn = (handset: Handset): LocationPayload[] =>
  handset.nuvra.state.locationData[placesIn(handset)[0] ?? ''] ?? [];

export const reaches = (reading: () => unknown): ReturnType<typeof expect.poll> => expect.poll(reading, WAIT);
