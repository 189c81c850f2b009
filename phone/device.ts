import type { Device } from '../src/platform/device';
import type { PhoneOptions } from './PhoneBody';

const models = {
  android: { osVersion: '14', brand: 'Google', model: 'Pixel 8' },
  ios: { osVersion: '17.2', brand: 'Apple', model: 'iPhone 15' },
};

export function deviceFor(
  { name, os = 'android', apiLevel = 34 }: PhoneOptions,
  deviceId: string,
  ipAddress: () => string,
): Device {
  return {
    os,
    ...models[os],
    apiLevel: os === 'android' ? apiLevel : 0,
    deviceId,
    isTablet: false,
    appVersion: '1.0.0',
    buildNumber: '1',
    bundleId: 'com.dorvane.nuvra',
    deviceName: async () => `${name}'s phone`,
    fontScale: async () => 1,
    ipAddress: async () => ipAddress(),
    installerPackage: async () => null,
  };
}
