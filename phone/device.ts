import type { Device } from '../src/platform/device';
import type { PhoneOptions } from './PhoneOptions';

const androidVersions: Record<number, string> = {
  29: '10',
  30: '11',
  31: '12',
  32: '12',
  33: '13',
  34: '14',
  35: '15',
};

const models = {
  android: { brand: 'Google', model: 'Pixel 8' },
  ios: { brand: 'Apple', model: 'iPhone 15' },
};

export function deviceFor(
  { name, os = 'android', apiLevel = 34 }: PhoneOptions,
  deviceId: string,
  ipAddress: () => string,
): Device {
  return {
    os,
    ...models[os],
    ...(os === 'android'
      ? { apiLevel, osVersion: androidVersions[apiLevel] ?? String(apiLevel) }
      : { apiLevel: 0, osVersion: '17.2' }),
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
