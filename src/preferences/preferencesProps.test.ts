import { expect, test } from 'vitest';
import { applyAccountSettingDefaults } from '../foundation/settingsDefaults';
import { preferencesOf } from './preferencesProps';

test('an account that has chosen nothing gets the defaults', () => {
  expect(preferencesOf(applyAccountSettingDefaults())).toEqual(
    preferencesOf({ device: { proximityEnabled: true, chatSounds: true } }),
  );
});

test.each([
  ['location', 'tickIntervalSec', 0, 'locationTickIntervalSec', 60],
  ['location', 'tickIntervalSec', '120', 'locationTickIntervalSec', 120],
  ['location', 'privacyRadiusMeters', 'abc', 'locationPrivacyRadiusMeters', 0],
  ['device', 'autoDownloadOnMobile', 0, 'autoDownloadOnMobile', true],
  ['device', 'autoDownloadOnMobile', false, 'autoDownloadOnMobile', false],
  ['device', 'maxEncryptFileSize', 5_000_000, 'maxEncryptFileSize', 5_000_000],
  ['device', 'themeMode', '', 'themeMode', 'system'],
  ['rtp', 'encryptionMode', 'zrtp_mandatory', 'encryptionMode', 'zrtp_mandatory'],
] as const)('%s.%s stored as %s reads as %s %s', (section, key, stored, name, value) => {
  expect(preferencesOf({ [section]: { [key]: stored } })[name]).toBe(value);
});
