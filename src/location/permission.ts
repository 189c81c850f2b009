import type { AlertButton } from '../platform/app';
import type { Permission, PermissionAnswer } from '../platform/permissions';
import { phone } from '../platform/phone';
import type { LocationPermissionLevel } from './payload';

const ANSWER_WITHIN_MS = 10_000;
/** From here on, Android asks for the background by itself. */
const ANDROID_10 = 29;

const isAndroid = (): boolean => phone.device.os === 'android';
const isGiven = (answer: PermissionAnswer): boolean => answer === 'granted' || answer === 'limited';
export const isSufficient = (level: LocationPermissionLevel): boolean =>
  level === 'always' || level === 'whenInUse' || level === 'foregroundOnly';

/** How much the app may know now. Asks the phone, never the user. */
export async function readLocationPermission(): Promise<LocationPermissionLevel> {
  const check = (permission: Permission): Promise<PermissionAnswer> => phone.permissions.check(permission);
  try {
    return isAndroid() ? await androidLevel(check) : await iosLevel(check);
  } catch {
    return 'undetermined';
  }
}

type Check = (permission: Permission) => Promise<PermissionAnswer>;

async function androidLevel(check: Check): Promise<LocationPermissionLevel> {
  const precise = await check('location');
  if (precise === 'blocked' || precise === 'unavailable') return precise;
  if (!isGiven(precise)) return 'undetermined';
  const inBackground = phone.device.apiLevel < ANDROID_10 || (await check('location-always')) === 'granted';
  return inBackground ? 'always' : 'foregroundOnly';
}

async function iosLevel(check: Check): Promise<LocationPermissionLevel> {
  const always = await check('location-always');
  if (isGiven(always)) return 'always';
  if (always === 'blocked') return 'blocked';
  const inUse = await check('location');
  if (isGiven(inUse)) return 'whenInUse';
  if (inUse === 'blocked') return 'blocked';
  return inUse === 'unavailable' && always !== 'unavailable' ? 'unavailable' : 'undetermined';
}

/** Lets the phone ask the user, if it must. */
export async function ensureLocationPermission(): Promise<boolean> {
  try {
    if (!isAndroid()) return await ensureOnIos();
    const answer = await phone.permissions.request('location', {
      title: 'Share location',
      message: 'Tesmo needs access to your location so it can be shared with your contact.',
      buttonPositive: 'OK',
    });
    return answer === 'granted';
  } catch {
    return false;
  }
}

async function ensureOnIos(): Promise<boolean> {
  const { geolocation, timers } = phone;
  followInBackground();
  if (!geolocation?.requestPermission) return true;
  let timer: number;
  // The system answers only the first time that it is asked.
  const probed = new Promise<boolean>((answer) => {
    timer = timers.after(
      ANSWER_WITHIN_MS,
      () => void readLocationPermission().then((level) => answer(isSufficient(level))),
    );
  });
  const asked = geolocation.requestPermission().then(
    () => true,
    () => false,
  );
  return Promise.race([asked, probed]).finally(() => timers.cancel(timer));
}

/** On iOS positions stop coming when the app leaves the front, unless it has said that it wants them. */
export function followInBackground(): void {
  phone.geolocation?.configure?.({ level: 'always', backgroundUpdates: true });
}

export function openLocationSettings(): void {
  const opening = isAndroid() ? phone.permissions.openSettings() : phone.app.open('app-settings:');
  opening.catch(() => undefined);
}

/** Either system has its own way to the setting. */
const bySystem = (android: string, ios: string): string => (isAndroid() ? android : ios);

/** What the chat and the notice say once a share has ended because the app may no longer know. */
export const permissionTakenTexts = (): { body: string; line: string } => ({
  line: bySystem(
    "Choose 'Allow all the time' for Tesmo in Settings to share again.",
    "Enable 'Always' location access for Tesmo in Settings to share in the background.",
  ),
  body: bySystem(
    "To share again, choose 'Allow all the time' in Tesmo's Settings.",
    "Tap to open Tesmo's Settings and enable 'Always' access.",
  ),
});

/** For what the user can simply do again afterwards. */
export function tellPermissionRequired(
  text = bySystem(
    'Open Settings to allow Tesmo to access your location.',
    'Open Settings → Tesmo → Location to allow location access.',
  ),
): void {
  phone.alert.show('Location permission required', text, [cancel(), toSettings()], { cancelable: true });
}

export const tellPermissionRequiredOnce = (): void =>
  tellPermissionRequired(
    bySystem(
      'Tesmo needs location access to share your location with your contact. Open Settings to enable it.',
      'Open Settings → Tesmo → Location to allow location access.',
    ),
  );

const cancel = (onPress?: () => void): AlertButton => ({
  text: 'Cancel',
  style: 'cancel',
  ...(onPress && { onPress }),
});
const toSettings = (): AlertButton => ({ text: 'Open Settings', onPress: openLocationSettings });

/** The share waits for the permission, and starts by itself, unless the user gives it up. */
export function tellThatShareWaits(level: LocationPermissionLevel, giveUp: () => void): void {
  const isBlocked = level === 'blocked';
  const paragraphs = isBlocked
    ? [
        "Tesmo can't access your location.",
        bySystem(
          "Open Settings → Permissions → Location and choose 'Allow all the time'. The share will start automatically once you do.",
          "Open Settings → Tesmo → Location and choose 'Always'. The share will start automatically once you do.",
        ),
      ]
    : [
        'Tesmo needs location access to share your live location.',
        bySystem(
          "Open Settings → Permissions → Location and choose 'Allow all the time' — the share will start automatically once you do.",
          "Open Settings → Tesmo → Location to allow location access. Pick 'Always' for background sharing — the share will start automatically once you do.",
        ),
      ];
  const title = isBlocked ? 'Location access blocked' : 'Location permission required';
  phone.alert.show(title, paragraphs.join('\n\n'), [cancel(giveUp), toSettings()], {
    cancelable: true,
  });
}

/** The phone tells the position only while the app is in front: is that enough? */
export function askWithoutBackground(): Promise<'start' | 'settings' | 'cancel'> {
  const title = bySystem('Background sharing needs "Allow all the time"', "Background sharing needs 'Always'");
  const paragraphs = bySystem(
    'Tesmo has location access only while the app is in use. Your share will pause when you switch away from Tesmo.\n\nOpen Settings → Permissions → Location and pick "Allow all the time" — the share will start automatically once you do.',
    "Tesmo has 'While Using' location access. The share will pause when you move Tesmo to the background.\n\nOpen Settings → Tesmo → Location and pick 'Always' — the share will start automatically once you do.",
  );
  return new Promise((answer) => {
    const buttons: AlertButton[] = [
      cancel(() => answer('cancel')),
      { text: 'Start anyway', onPress: () => answer('start') },
      { text: 'Open Settings', onPress: () => answer('settings') },
    ];
    phone.alert.show(title, paragraphs, buttons, { cancelable: true, onDismiss: () => answer('cancel') });
  });
}
