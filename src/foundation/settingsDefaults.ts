import type { AccountSettings } from './accountSettings';

const defaults = {
  rtp: {
    preferredVideoCodec: 'H264',
    preferredAudioCodec: 'opus',
    conferenceVideoCodec: 'VP8',
    encryptionMode: 'sdes',
    dtmfMode: 'info',
    enableAudioRecording: false,
  },
  device: {
    proximityEnabled: true,
    devMode: false,
    chatSounds: true,
    cameraDevice: null,
    micDevice: null,
    videoProfile: '480p',
    themeMode: 'system',
    bubbleColor: 'blue',
    showGroupMemberCounts: false,
  },
  privacy: {
    dnd: false,
    // Switched on by the first address-book set-up, and released when the settings are loaded next.
    dndSetupOwned: false,
    rejectAnonymous: false,
    rejectNonContacts: false,
    readReceipts: true,
  },
  account: { autoAnswerMode: false, myPhoneNumber: '' },
  pstn: { replaceLeadingZero: '' },
  location: { tickIntervalSec: 60, proximityMeters: 20, privacyRadiusMeters: 0 },
  conference: { sipBridge: null },
  disclaimers: { locationPolicy: false, callRecording: false, askedDndPermission: false },
};
for (const section of Object.values(defaults)) Object.freeze(section);

export const ACCOUNT_SETTING_DEFAULTS = Object.freeze(defaults);

/** Stored values win over the defaults, null included; sections without defaults are kept as they are. */
export function applyAccountSettingDefaults(stored?: AccountSettings | null): AccountSettings {
  const settings: AccountSettings = { ...stored };
  for (const [section, values] of Object.entries(ACCOUNT_SETTING_DEFAULTS))
    settings[section] = { ...values, ...stored?.[section] };
  return settings;
}

/** An unreadable blob reads as empty, so that the account gets the defaults. */
export function parseAccountSettingsBlob(text: string | null | undefined): AccountSettings {
  if (!text) return {};
  try {
    const settings: unknown = JSON.parse(text);
    return settings && typeof settings === 'object' ? (settings as AccountSettings) : {};
  } catch (error) {
    console.log('parseAccountSettingsBlob failed:', error);
    return {};
  }
}
