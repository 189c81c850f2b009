import type { AccountSettings } from '../../foundation/accountSettings';
import { applyAccountSettingDefaults, parseAccountSettingsBlob } from '../../foundation/settingsDefaults';
import type { PstnRules } from '../signingIn/serverConfiguration';

export interface SettingPlace {
  section: string;
  key: string;
}

/** "section.key"; the key may hold more dots. Null when the path names no setting. */
export function parseSettingPath(path: string): SettingPlace | null {
  const dot = path.indexOf('.');
  const [section, key] = [path.slice(0, dot), path.slice(dot + 1)];
  return dot > 0 && key ? { section, key } : null;
}

/** Without a value the key goes. What changes nothing answers the very same settings. */
export function withSetting(
  settings: AccountSettings,
  { section, key }: SettingPlace,
  value: unknown,
): AccountSettings {
  const { [key]: before, ...others } = settings[section] ?? {};
  const after = value ?? undefined;
  if (after === before) return settings;
  return { ...settings, [section]: after === undefined ? others : { ...others, [key]: after } };
}

/** An empty text counts as not set. */
export function textSetting(settings: AccountSettings, section: string, key: string, otherwise: string): string {
  const value = settings[section]?.[key];
  return typeof value === 'string' && value ? value : otherwise;
}

const isZrtp = (mode: unknown): boolean => mode === 'zrtp_optional' || mode === 'zrtp_mandatory';

/** H264 video is never encrypted end to end, so another codec takes over where that is switched on. */
export function needsOtherVideoCodec(
  { rtp: before = {} }: AccountSettings,
  { rtp: after = {} }: AccountSettings,
): boolean {
  const wasOff = !before['encryptionMode'] || before['encryptionMode'] === 'sdes';
  return isZrtp(after['encryptionMode']) && (wasOff || after['preferredVideoCodec'] === 'H264');
}

/** Do-not-disturb that the app itself switched on, and never off again because it was killed. */
export const hasLeakedDnd = (settings: AccountSettings): boolean => settings['privacy']?.['dndSetupOwned'] === true;

export function readSettings(stored: string | null): AccountSettings {
  return applyAccountSettingDefaults(parseAccountSettingsBlob(stored));
}

/** Puts right what earlier runs of the app have left; the very same settings when nothing is wrong. */
export function repairSettings(settings: AccountSettings): AccountSettings {
  let repaired = settings;
  if (hasLeakedDnd(repaired)) {
    repaired = { ...repaired, privacy: { ...repaired['privacy'], dnd: false, dndSetupOwned: false } };
  }
  if (isZrtp(repaired['rtp']?.['encryptionMode']) && repaired['rtp']?.['preferredVideoCodec'] === 'H264') {
    repaired = withSetting(repaired, { section: 'rtp', key: 'preferredVideoCodec' }, 'VP9');
  }
  return repaired;
}

/** The user's own country code wins over the server's. */
export function effectivePstnRules(rules: PstnRules, settings: AccountSettings): PstnRules {
  const replaceLeadingZero = textSetting(settings, 'pstn', 'replaceLeadingZero', '').trim();
  return replaceLeadingZero ? { ...rules, replaceLeadingZero } : rules;
}
