import { textSetting } from '../accounts/settings/settingRules';
import type { PreferencesProps } from './PreferencesProps';
import type { AccountSettings } from '../foundation/accountSettings';
import {
  DEFAULT_AUDIO_CODEC,
  DEFAULT_VIDEO_CODEC,
  MAX_ENCRYPT_FILE_SIZE,
  VIDEO_PROFILE_DEFAULT_ID,
} from '../foundation/constants';
import { lastAnswer } from '../foundation/lastAnswer';
import type { Nuvra } from '../core/Nuvra';
import { darkMode } from '../core/ui/darkMode';

type Choices = {
  [Name in keyof PreferencesProps as PreferencesProps[Name] extends string | number | boolean
    ? Name
    : never]: PreferencesProps[Name];
};

/** The settings in force: what is missing, empty or 0 was never chosen. */
export function preferencesOf(settings: AccountSettings): Choices {
  const text = (section: string, key: string, otherwise: string): string =>
    textSetting(settings, section, key, otherwise);
  const number = (section: string, key: string, otherwise: number): number =>
    Number(settings[section]?.[key]) || otherwise;
  const isOn = (section: string, key: string): boolean => Boolean(settings[section]?.[key]);
  return {
    themeMode: text('device', 'themeMode', 'system'),
    bubbleColor: text('device', 'bubbleColor', 'blue'),
    proximity: isOn('device', 'proximityEnabled'),
    chatSounds: isOn('device', 'chatSounds'),
    autoDownloadOnWifi: settings['device']?.['autoDownloadOnWifi'] !== false,
    autoDownloadOnMobile: settings['device']?.['autoDownloadOnMobile'] !== false,
    preferredVideoCodec: text('rtp', 'preferredVideoCodec', DEFAULT_VIDEO_CODEC),
    videoProfile: text('device', 'videoProfile', VIDEO_PROFILE_DEFAULT_ID),
    preferredAudioCodec: text('rtp', 'preferredAudioCodec', DEFAULT_AUDIO_CODEC),
    dtmfMode: text('rtp', 'dtmfMode', 'info'),
    telReplaceLeadingZero: text('pstn', 'replaceLeadingZero', ''),
    enableAudioRecording: isOn('rtp', 'enableAudioRecording'),
    maxEncryptFileSize: number('device', 'maxEncryptFileSize', MAX_ENCRYPT_FILE_SIZE),
    encryptionMode: text('rtp', 'encryptionMode', 'sdes'),
    locationTickIntervalSec: number('location', 'tickIntervalSec', 60),
    locationProximityMeters: number('location', 'proximityMeters', 20),
    locationPrivacyRadiusMeters: number('location', 'privacyRadiusMeters', 0),
    locationSimulatorEnabled: isOn('location', 'simulatorEnabled'),
    devMode: isOn('device', 'devMode'),
  };
}

/** The same functions for as long as the root lives, so that nothing is drawn again for them. */
const settersOf = lastAnswer((root: Nuvra): Omit<PreferencesProps, keyof Choices> => {
  const store =
    <Value>(path: string) =>
    (value: Value): void =>
      void root.setAccountSetting(path, value);
  const keepTheme = store<string>('device.themeMode');
  const keepBubbleColor = store<string>('device.bubbleColor');
  const keepLeadingZero = store<string>('pstn.replaceLeadingZero');
  return {
    setThemeMode(mode) {
      darkMode.setMode(mode);
      keepTheme(mode);
    },
    setBubbleColor(id) {
      darkMode.setNightBubbleColor(id);
      keepBubbleColor(id);
    },
    toggleProximity: root.toggleProximity,
    toggleChatSounds: root.toggleChatSounds,
    setAutoDownloadOnWifi: store('device.autoDownloadOnWifi'),
    setAutoDownloadOnMobile: store('device.autoDownloadOnMobile'),
    setPreferredVideoCodec: store('rtp.preferredVideoCodec'),
    setVideoProfile: store('device.videoProfile'),
    setPreferredAudioCodec: store('rtp.preferredAudioCodec'),
    setDtmfMode: store('rtp.dtmfMode'),
    setTelReplaceLeadingZero: (code) => keepLeadingZero(code.trim()),
    setEnableAudioRecording: store('rtp.enableAudioRecording'),
    setMaxEncryptFileSize: store('device.maxEncryptFileSize'),
    setEncryptionMode: store('rtp.encryptionMode'),
    setLocationTickIntervalSec: store('location.tickIntervalSec'),
    setLocationProximityMeters: store('location.proximityMeters'),
    setLocationPrivacyRadiusMeters: store('location.privacyRadiusMeters'),
    setLocationSimulatorEnabled: store('location.simulatorEnabled'),
    locationPolicyDeclined: root._askAboutPlacesAgain,
    toggleDevMode: root.toggleDevMode,
  };
});

export const preferencesProps = (root: Nuvra): PreferencesProps => ({
  ...preferencesOf(root.state.accountSetting),
  ...settersOf(root),
});
