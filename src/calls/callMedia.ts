import { textSetting } from '../accounts/settings/settingRules';
import type { Contact } from '../contacts/contact';
import { operations } from '../core/operations';
import type { AccountSettings } from '../foundation/accountSettings';
import {
  DEFAULT_AUDIO_CODEC,
  DEFAULT_VIDEO_CODEC,
  VIDEO_PROFILE,
  VIDEO_PROFILE_DEFAULT_ID,
  VIDEO_PROFILES,
  type VideoProfileId,
} from '../foundation/constants';
import { timestampedLog } from '../foundation/log';
import { utils } from '../nuvrartc';
import { isTwoPersonCall } from './callKinds';

export const preferVideoCodec = (settings: AccountSettings): void =>
  utils.setPreferredVideoCodec(textSetting(settings, 'rtp', 'preferredVideoCodec', DEFAULT_VIDEO_CODEC));
export const preferAudioCodec = (settings: AccountSettings): void =>
  utils.setPreferredAudioCodec(textSetting(settings, 'rtp', 'preferredAudioCodec', DEFAULT_AUDIO_CODEC));

const isVideoProfile = (id: string): id is VideoProfileId => Object.hasOwn(VIDEO_PROFILES, id);

/** With which codecs and picture size a call begins. */
export const callMedia = operations({
  /** An unknown profile counts as the smallest. Calls in progress follow at once. */
  _applyVideoProfileId(wanted: string, { skipLiveCallReapply = false } = {}): void {
    const id = isVideoProfile(wanted) ? wanted : VIDEO_PROFILE_DEFAULT_ID;
    const { width, height, frameRate, maxBitrateKbps } = Object.assign(VIDEO_PROFILE, VIDEO_PROFILES[id]);
    this.setVideoMaxBitrateKbps(maxBitrateKbps);
    this.setVideoEncoderTarget(width, height, frameRate);
    timestampedLog(`[video] profile = ${id} (${width}x${height} @${frameRate}fps, cap ${maxBitrateKbps} kbps)`);
    if (skipLiveCallReapply) return;
    const { currentCall } = this.state;
    for (const call of new Set([...(currentCall ? [currentCall] : []), ...(this.callKeeper?._calls.values() ?? [])])) {
      try {
        if (isTwoPersonCall(call)) this.reapplyVideoEncoderParams(call);
      } catch (error) {
        console.log('The call keeps its video profile:', error);
      }
    }
  },

  _applyConferenceVideoCodec(): void {
    const { accountSetting, conferenceSettings } = this.state;
    utils.setPreferredVideoCodec(
      textSetting(accountSetting, 'rtp', 'conferenceVideoCodec', conferenceSettings.codec ?? 'VP8'),
    );
  },

  _applyContactCodecs(peer: string): void {
    const { preferredAudioCodec, preferredVideoCodec } =
      findContact(this.state.allContacts, peer)?.localProperties ?? {};
    if (preferredVideoCodec) utils.setPreferredVideoCodec(preferredVideoCodec);
    if (preferredAudioCodec) utils.setPreferredAudioCodec(preferredAudioCodec);
  },

  _restoreAccountVideoCodec(): void {
    preferVideoCodec(this.state.accountSetting);
    preferAudioCodec(this.state.accountSetting);
  },
});

const findContact = (contacts: Contact[], peer: string): Contact | undefined =>
  contacts.find(({ uri }) => uri.toLowerCase() === peer.toLowerCase());
