import { VIDEO_PROFILE_DEFAULT_ID, VIDEO_PROFILE_IDS, type VideoProfileId } from '../foundation/constants';

/** What the preferences offer, and what they show for a stored value that isn't among it. */

export const themeModes = [
  { value: 'system', label: 'System' },
  { value: 'day', label: 'Day', icon: 'white-balance-sunny' },
  { value: 'night', label: 'Night', icon: 'weather-night' },
] as const;

const videoCodecs = ['VP9', 'VP8', 'H264'];

export const audioCodecs = [
  { value: 'opus', label: 'opus' },
  { value: 'G722', label: 'G722' },
  { value: 'PCMU', label: 'G711 μ' },
  { value: 'PCMA', label: 'G711 A' },
];

export const dtmfModes = [
  { value: 'info', label: 'SIP INFO' },
  { value: 'rfc4733', label: 'RFC 4733' },
];

export const videoProfiles = VIDEO_PROFILE_IDS.map((id) => ({ value: id, label: id }));

export const videoProfileHints: Record<VideoProfileId, string> = {
  '480p': '640×480 · 24 fps · 800 kbps · Standard',
  '720p': '1280×720 · 30 fps · 1.5 Mbps · Balanced',
  '1080p': '1920×1080 · 30 fps · 3 Mbps · High',
};

export const shownVideoProfile = (stored: string): VideoProfileId =>
  VIDEO_PROFILE_IDS.find((id) => id === stored) ?? VIDEO_PROFILE_DEFAULT_ID;

/** Bytes. */
export const encryptionLimits = [5, 10, 20, 50].map((megabytes) => ({
  value: megabytes * 1_000_000,
  label: `${megabytes} MB`,
}));

/** Seconds. */
export const updateIntervals = [
  { value: 30, label: '30 sec' },
  { value: 60, label: '1 min' },
  { value: 120, label: '2 min' },
];

/** Metres. */
export const proximities = [
  { value: 10, label: '10 m' },
  { value: 20, label: '20 m' },
  { value: 50, label: '50 m' },
];

export const shownOr = <Value>(choices: readonly { value: Value }[], stored: Value, otherwise: Value): Value =>
  choices.some(({ value }) => value === stored) ? stored : otherwise;

export const isZrtpOn = (encryptionMode: string): boolean => encryptionMode !== 'sdes';

/** Whether zRTP must be there is kept when it is turned on again. */
export const zrtpTurnedOn = (encryptionMode: string): string =>
  encryptionMode === 'zrtp_mandatory' ? encryptionMode : 'zrtp_optional';

/** H.264 can't be encrypted from end to end. */
export const offeredVideoCodecs = (encryptionMode: string): { value: string; label: string; disabled: boolean }[] =>
  videoCodecs.map((codec) => ({ value: codec, label: codec, disabled: codec === 'H264' && isZrtpOn(encryptionMode) }));

export const shownVideoCodec = (stored: string, encryptionMode: string): string =>
  stored && !(stored === 'H264' && isZrtpOn(encryptionMode)) ? stored : 'VP9';

export const digitsOnly = (text: string): string => text.replace(/\D/g, '');
