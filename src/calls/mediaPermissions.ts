import type { Nuvra } from '../core/Nuvra';
import { operations } from '../core/operations';
import { showThemedAlert } from '../core/ui/themedAlert';
import { timestampedLog } from '../foundation/log';
import type { Permission, Rationale } from '../platform/permissions';
import { phone } from '../platform/phone';
import { OverlayPermission } from './deviceShims';

const OFFER_SETTINGS_AFTER_MS = 2000;
const buttons = { buttonNeutral: 'Ask Me Later', buttonNegative: 'Cancel', buttonPositive: 'OK' };

interface Question {
  rationale: Rationale;
  /** What iOS users read when they have refused just now, and when they did so before. */
  refused: string;
  blocked: string;
}

const questions: Record<'camera' | 'microphone', Question> = {
  camera: {
    rationale: {
      title: 'Camera permission',
      message: 'Nuvra needs access to your camera for video calls',
      ...buttons,
    },
    refused: 'Access to camera is denied. Go to Settings -> Nuvra to enable access.',
    blocked: 'Access to camera is denied. Go to Settings -> Nuvra to enable access.',
  },
  microphone: {
    rationale: {
      title: 'Microphone permission',
      message: 'Nuvra needs access to your microphone for audio calls.',
      ...buttons,
    },
    refused: 'Access to microphone is denied. Go to Settings -> Nuvra to enable access.',
    blocked: 'Microphone permission. Go to Settings -> Nuvra to enable access.',
  },
};

const bluetooth: Rationale = {
  title: 'BLUETOOTH audio permission',
  message: 'Nuvra may need access to BLUETOOTH devices for audio calls.',
  ...buttons,
};

export const mediaPermissions = operations({
  async requestCameraPermission(): Promise<boolean> {
    if (phone.device.os === 'ios') return askInBackground(this, 'camera');
    const isGranted = await isAllowed('camera', questions.camera.rationale);
    if (!isGranted) timestampedLog('Camera permission denied');
    return isGranted;
  },

  /** `origin` names who asks. */
  async requestMicPermission(_origin: string): Promise<boolean> {
    if (phone.device.os === 'ios') return askInBackground(this, 'microphone');
    const isGranted = await isAllowed('microphone', questions.microphone.rationale);
    // Without it, the call only lacks one of its sound devices.
    await isAllowed('bluetooth', bluetooth);
    if (!isGranted) this.postSystemNotification('Microphone permission denied');
    return isGranted;
  },

  /** Android shows incoming calls only above other apps. */
  async requestDisplayOverOtherAppsPermission(): Promise<void> {
    try {
      await OverlayPermission.checkForDisplayOverOtherAppsPermission();
    } catch {
      timestampedLog('[app] display over other apps was declined');
      this.owned.after(OFFER_SETTINGS_AFTER_MS, () =>
        this.openAppSettings('Advanced / Allow display over other apps must be allowed to receive incoming calls'),
      );
    }
  },

  /** Asks whether to open the app's page in the phone's settings. */
  openAppSettings(message = ''): void {
    showThemedAlert('Open Nuvra App Permissions?', message, [
      { text: 'Cancel', style: 'cancel' },
      { text: 'OK', onPress: () => void phone.permissions.openSettings() },
    ]);
  },
});

const isAllowed = async (permission: Permission, rationale: Rationale): Promise<boolean> =>
  (await phone.permissions.request(permission, rationale).catch(() => 'denied')) === 'granted';

/** iOS users read about a refusal while the call goes on: its system asks by itself when the device is opened. */
function askInBackground(root: Nuvra, device: keyof typeof questions): true {
  const { blocked, refused } = questions[device];
  void (async () => {
    const present = await phone.permissions.check(device);
    if (present === 'blocked') return root.postSystemNotification(blocked);
    if (present !== 'denied') return;
    const answer = await phone.permissions.request(device);
    if (answer !== 'granted' && answer !== 'limited') root.postSystemNotification(refused);
  })().catch((error) => timestampedLog('[call] the permission of the', device, 'is not known:', error));
  return true;
}
