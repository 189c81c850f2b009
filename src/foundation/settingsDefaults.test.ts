import { expect, test, vi } from 'vitest';
import { ACCOUNT_SETTING_DEFAULTS, applyAccountSettingDefaults, parseAccountSettingsBlob } from './settingsDefaults';

test('a new account has every default, in records of its own', () => {
  const settings = applyAccountSettingDefaults();
  expect(settings).toEqual(ACCOUNT_SETTING_DEFAULTS);
  settings['privacy']!['dnd'] = true;
  expect(applyAccountSettingDefaults()['privacy']!['dnd']).toBe(false);
});

test('stored values win, and what has no default stays', () => {
  const stored = { device: { videoProfile: '1080p', chatSounds: null }, serverPstnSettings: { prefix: '00' } };
  expect(applyAccountSettingDefaults(stored)).toEqual({
    ...ACCOUNT_SETTING_DEFAULTS,
    device: { ...ACCOUNT_SETTING_DEFAULTS.device, videoProfile: '1080p', chatSounds: null },
    serverPstnSettings: { prefix: '00' },
  });
});

test.each([
  ['{"privacy":{"dnd":true}}', { privacy: { dnd: true } }],
  ['{"privacy":', {}],
  ['null', {}],
  ['', {}],
  [null, {}],
])('stored settings %j read as %j', (text, settings) => {
  vi.spyOn(console, 'log').mockReturnValue();
  expect(parseAccountSettingsBlob(text)).toEqual(settings);
});
