import { textSetting } from '../accounts/settings/settingRules';
import type { Nuvra } from '../core/Nuvra';
import { darkMode } from '../core/ui/darkMode';
import type { AccountSettings } from '../foundation/accountSettings';
import {
  DEFAULT_AUDIO_CODEC,
  DEFAULT_VIDEO_CODEC,
  MAX_ENCRYPT_FILE_SIZE,
  VIDEO_PROFILE_DEFAULT_ID,
} from '../foundation/constants';
import { lastAnswer } from '../foundation/lastAnswer';

/** The settings in force: what is missing, empty or 0 was never chosen. */
export function preferencesOf(settings: AccountSettings) {
  const text = (section: string, key: string, otherwise: string): string =>
    textSetting(settings, section, key, otherwise);
  const number = (section: string, key: string, otherwise: number): number =>
    Number(settings[section]?.[key]) || otherwise;
  const isOn = (section: string, key: string): boolean => Boolean(settings[section]?.[key]);
  return {
    themeMode: text('device', 'themeMode', 'system'),
    /** Of received messages at night. */
    bubbleColor: text('device', 'bubbleColor', 'blue'),
    proximity: isOn('device', 'proximityEnabled'),
    chatSounds: isOn('device', 'chatSounds'),
    autoDownloadOnWifi: settings['device']?.['autoDownloadOnWifi'] !== false,
    autoDownloadOnMobile: settings['device']?.['autoDownloadOnMobile'] !== false,
    preferredVideoCodec: text('rtp', 'preferredVideoCodec', DEFAULT_VIDEO_CODEC),
    videoProfile: text('device', 'videoProfile', VIDEO_PROFILE_DEFAULT_ID),
    preferredAudioCodec: text('rtp', 'preferredAudioCodec', DEFAULT_AUDIO_CODEC),
    dtmfMode: text('rtp', 'dtmfMode', 'info'),
    /** What stands for the leading 0 of a national number. */
    telReplaceLeadingZero: text('pstn', 'replaceLeadingZero', ''),
    enableAudioRecording: isOn('rtp', 'enableAudioRecording'),
    /** Bytes. */
    maxEncryptFileSize: number('device', 'maxEncryptFileSize', MAX_ENCRYPT_FILE_SIZE),
    encryptionMode: text('rtp', 'encryptionMode', 'sdes'),
    locationTickIntervalSec: number('location', 'tickIntervalSec', 60),
    locationProximityMeters: number('location', 'proximityMeters', 20),
    /** 0: none. */
    locationPrivacyRadiusMeters: number('location', 'privacyRadiusMeters', 0),
    locationSimulatorEnabled: isOn('location', 'simulatorEnabled'),
    devMode: isOn('device', 'devMode'),
  };
}

/** The same functions for as long as the root lives, so that nothing is drawn again for them. */
const settersOf = lastAnswer((root: Nuvra) => {
  const store =
    <Value>(path: string) =>
    (value: Value): void =>
      void root.setAccountSetting(path, value);
  const keepTheme = store<string>('device.themeMode');
  const keepBubbleColor = store<string>('device.bubbleColor');
  const keepLeadingZero = store<string>('pstn.replaceLeadingZero');
  const keepRecording = store<boolean>('rtp.enableAudioRecording');
  return {
    setThemeMode(mode: string) {
      darkMode.setMode(mode);
      keepTheme(mode);
    },
    setBubbleColor(id: string) {
      darkMode.setNightBubbleColor(id);
      keepBubbleColor(id);
    },
    toggleProximity: root.toggleProximity,
    toggleChatSounds: root.toggleChatSounds,
    setAutoDownloadOnWifi: store<boolean>('device.autoDownloadOnWifi'),
    setAutoDownloadOnMobile: store<boolean>('device.autoDownloadOnMobile'),
    setPreferredVideoCodec: store<string>('rtp.preferredVideoCodec'),
    setVideoProfile: store<string>('device.videoProfile'),
    setPreferredAudioCodec: store<string>('rtp.preferredAudioCodec'),
    setDtmfMode: store<string>('rtp.dtmfMode'),
    setTelReplaceLeadingZero: (code: string) => keepLeadingZero(code.trim()),
    setEnableAudioRecording(isOn: boolean) {
      keepRecording(isOn);
      if (!isOn) root._endAutomaticRecording();
    },
    setMaxEncryptFileSize: store<number>('device.maxEncryptFileSize'),
    setEncryptionMode: store<string>('rtp.encryptionMode'),
    setLocationTickIntervalSec: store<number>('location.tickIntervalSec'),
    setLocationProximityMeters: store<number>('location.proximityMeters'),
    setLocationPrivacyRadiusMeters: store<number>('location.privacyRadiusMeters'),
    setLocationSimulatorEnabled: store<boolean>('location.simulatorEnabled'),
    /** The user takes back that their place may be shared. */
    locationPolicyDeclined: root._askAboutPlacesAgain,
    toggleDevMode: root.toggleDevMode,
  };
});

/** Each setter stores its setting at once. */
export const preferencesProps = (root: Nuvra) => ({
  ...preferencesOf(root.state.accountSetting),
  ...settersOf(root),
});
export type PreferencesProps = ReturnType<typeof preferencesProps>;
