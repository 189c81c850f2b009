import { phone } from '../platform/phone';
import type { Subscription } from '../platform/subscription';

/** Tells whether something is near the phone's face. */
export const Proximity = {
  addListener: (listener: (event: { proximity: boolean }) => void): Subscription =>
    phone.events.on<{ isNear?: unknown } | undefined>('Proximity', (event) =>
      listener({ proximity: event?.isNear === true }),
    ),
};

const androidBridge = (): typeof phone.modules.NuvraBridge =>
  phone.device.os === 'android' ? phone.modules.NuvraBridge : null;

export const OverlayPermission = {
  /** Android shows incoming calls only with this permission: rejects where it is missing. */
  async checkForDisplayOverOtherAppsPermission(): Promise<boolean> {
    return (await androidBridge()?.checkForDisplayOverOtherAppsPermission()) ?? true;
  },
};

function setImmersive(name: 'on' | 'off'): void {
  if (phone.device.os !== 'android') return;
  try {
    const { NuvraBridge } = phone.modules;
    if (!NuvraBridge) throw new Error('there is no NuvraBridge');
    NuvraBridge.setImmersive(name === 'on');
  } catch (error) {
    console.log(`Immersive.${name} failed:`, (error as Error).message);
  }
}

/** Without the bars of the system, which only Android lets an app hide. */
export const Immersive = {
  on: (): void => setImmersive('on'),
  off: (): void => setImmersive('off'),
};
