import { preferAudioCodec, preferVideoCodec } from '../../calls/callMedia';
import type { Nuvra } from '../../core/Nuvra';
import { operations } from '../../core/operations';
import { darkMode } from '../../core/ui/darkMode';
import type { AccountSettings } from '../../foundation/accountSettings';
import { VIDEO_PROFILE_DEFAULT_ID } from '../../foundation/constants';
import { needsOtherVideoCodec, textSetting } from './settingRules';

const encryptionMode = (settings: AccountSettings): string => textSetting(settings, 'rtp', 'encryptionMode', 'sdes');
const videoProfile = (settings: AccountSettings): string =>
  textSetting(settings, 'device', 'videoProfile', VIDEO_PROFILE_DEFAULT_ID);

type Effect = (root: Nuvra, after: AccountSettings, before: AccountSettings) => void;

/** What follows from a changed setting, beside that it is kept. */
const effects = new Map<string, Effect>([
  ['privacy.dnd', (root, after) => root.syncAppDndToNative(Boolean(after['privacy']?.['dnd']))],
  ['rtp.preferredVideoCodec', (_, after) => preferVideoCodec(after)],
  ['rtp.preferredAudioCodec', (_, after) => preferAudioCodec(after)],
  // Whoever takes their consent back is not recorded any longer, whatever they look at.
  [
    'disclaimers.callRecording',
    (root, after) => {
      if (!after['disclaimers']?.['callRecording']) root._endCallRecording();
    },
  ],
  [
    'disclaimers.conferenceRecording',
    (root, after) => {
      if (!after['disclaimers']?.['conferenceRecording']) root._endRoomRecording();
    },
  ],
  ['device.videoProfile', (root, after) => root._applyVideoProfileId(videoProfile(after))],
  [
    'rtp.encryptionMode',
    (root, after, before) => {
      root.setEncryptionMode(encryptionMode(after));
      if (needsOtherVideoCodec(before, after)) void root.setAccountSetting('rtp.preferredVideoCodec', 'VP9');
    },
  ],
]);

export const settingEffects = operations({
  /** Media and theme as the account has chosen them. */
  _useSettings(settings: AccountSettings): void {
    preferVideoCodec(settings);
    preferAudioCodec(settings);
    this.setEncryptionMode(encryptionMode(settings));
    this._applyVideoProfileId(videoProfile(settings), { skipLiveCallReapply: true });
    darkMode.setMode(textSetting(settings, 'device', 'themeMode', 'system'));
    darkMode.setNightBubbleColor(textSetting(settings, 'device', 'bubbleColor', 'blue'));
  },

  _followSetting(path: string, after: AccountSettings, before: AccountSettings): void {
    effects.get(path)?.(this, after, before);
  },
});
