import type { Device } from '../platform/device';
import { phone } from '../platform/phone';

/** Known from `describeDevice` on, which runs before the root is built. */
export let OS_LABEL = '';
export let DEVICE_NAME = '';
export let APP_VERSION = '';
export let USER_AGENT = '';
/** The application id that goes with the push token. */
export let PUSH_APP_ID = '';

export const osLabel = ({ os, osVersion }: Pick<Device, 'os' | 'osVersion'>): string =>
  `${os === 'ios' ? 'iOS' : 'Android'} ${osVersion}`;

/** Many makers begin the model's name with their own. */
export function deviceName(device: Pick<Device, 'brand' | 'model'>): string {
  const brand = device.brand.trim();
  const model = device.model.trim();
  return brand && model.toLowerCase().startsWith(brand.toLowerCase()) ? model : `${brand} ${model}`.trim();
}

export function describeDevice(): void {
  const { device } = phone;
  OS_LABEL = osLabel(device);
  DEVICE_NAME = deviceName(device);
  APP_VERSION = device.appVersion.trim();
  USER_AGENT = `${['Tesmo Mobile', APP_VERSION].filter(Boolean).join(' ')} (${DEVICE_NAME} on ${OS_LABEL})`;
  PUSH_APP_ID = device.os === 'ios' ? `${device.bundleId}.prod` : device.bundleId;
}

/** The phone's own number isn't read: the user enters it. */
export const getPhoneNumber = async (): Promise<string> => '';
