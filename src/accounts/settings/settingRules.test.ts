import { expect, test } from 'vitest';
import type { AccountSettings } from '../../foundation/accountSettings';
import {
  effectivePstnRules,
  needsOtherVideoCodec,
  parseSettingPath,
  readSettings,
  repairSettings,
  withSetting,
} from './settingRules';

test.each([
  ['privacy.dnd', { section: 'privacy', key: 'dnd' }],
  ['calls.at.home', { section: 'calls', key: 'at.home' }],
  ['privacy', null],
  ['.dnd', null],
  ['privacy.', null],
])('the path "%s" names %o', (path, place) => expect(parseSettingPath(path)).toEqual(place));

test('a setting without a value goes, and what changes nothing answers the same settings', () => {
  const dnd = { section: 'privacy', key: 'dnd' };
  const settings: AccountSettings = { privacy: { dnd: true, readReceipts: false }, own: { theme: 'x' } };
  expect(withSetting(settings, dnd, null)).toEqual({ privacy: { readReceipts: false }, own: { theme: 'x' } });
  expect(withSetting(settings, dnd, true)).toBe(settings);
  expect(withSetting(settings, { section: 'pending', key: 'email' }, null)).toBe(settings);
});

test.each([
  ['sdes', 'zrtp_optional', 'VP8', true],
  [undefined, 'zrtp_mandatory', 'VP8', true],
  ['zrtp_optional', 'zrtp_mandatory', 'VP8', false],
  ['zrtp_optional', 'zrtp_mandatory', 'H264', true],
  ['zrtp_optional', 'sdes', 'H264', false],
])('from %s to %s with %s, the video codec changes: %s', (before, encryptionMode, preferredVideoCodec, changes) => {
  const after = { rtp: { encryptionMode, preferredVideoCodec } };
  expect(needsOtherVideoCodec({ rtp: { encryptionMode: before } }, after)).toBe(changes);
});

test('what earlier runs left wrong is put right when the settings are read', () => {
  const stored = {
    rtp: { encryptionMode: 'zrtp_mandatory', preferredVideoCodec: 'H264' },
    privacy: { dnd: true, dndSetupOwned: true, rejectAnonymous: true },
  };
  expect(repairSettings(readSettings(JSON.stringify(stored)))).toMatchObject({
    rtp: { encryptionMode: 'zrtp_mandatory', preferredVideoCodec: 'VP9' },
    privacy: { dnd: false, dndSetupOwned: false, rejectAnonymous: true },
  });
  const sound = readSettings('{"privacy":{"dnd":true}}');
  expect(repairSettings(sound)).toBe(sound);
});

test("only a country code that is one replaces the server's", () => {
  const rules = { replacePlus: '00', replaceLeadingZero: '31' };
  expect(effectivePstnRules(rules, { pstn: { replaceLeadingZero: '  ' } })).toBe(rules);
  expect(effectivePstnRules(rules, { pstn: { replaceLeadingZero: ' 49 ' } })).toEqual({
    replacePlus: '00',
    replaceLeadingZero: '49',
  });
});
