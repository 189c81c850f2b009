import { FILE } from './contentTypes';
export interface VideoProfile {
  width: number;
  height: number;
  frameRate: number;
  maxBitrateKbps: number;
}
export type VideoProfileId = '480p' | '720p' | '1080p';

export const VIDEO_PROFILES: Readonly<Record<VideoProfileId, Readonly<VideoProfile>>> = {
  '480p': { width: 640, height: 480, frameRate: 24, maxBitrateKbps: 800 },
  '720p': { width: 1280, height: 720, frameRate: 30, maxBitrateKbps: 1500 },
  '1080p': { width: 1920, height: 1080, frameRate: 30, maxBitrateKbps: 3000 },
};
export const VIDEO_PROFILE_IDS: readonly VideoProfileId[] = ['480p', '720p', '1080p'];
export const VIDEO_PROFILE_DEFAULT_ID: VideoProfileId = '480p';
/** The profile in force: overwritten in place when the account's own is applied. */
export const VIDEO_PROFILE: VideoProfile = { ...VIDEO_PROFILES[VIDEO_PROFILE_DEFAULT_ID] };

export const DEFAULT_VIDEO_CODEC = 'H264';
export const DEFAULT_AUDIO_CODEC = 'opus';
/** The media encryption that this code expects of the native WebRTC engine. */
export const E2EE_BUILD_ID = 'build-2026-05-02-public-aesgcm';

/** Bytes. */
export const MAX_ENCRYPT_FILE_SIZE = 20_000_000;
export const AUTO_DOWNLOAD_MAX_FILE_SIZE = 40_000_000;

export const REGISTRATION_RETRY_BASE_MS = 2000;
export const REGISTRATION_RETRY_MAX_EXPONENT = 6;
export const REGISTRATION_RETRY_MAX_MS = 120_000;
/** Trying again would change nothing. */
export const REGISTRATION_FATAL_CODES: readonly number[] = [401, 403, 404, 407, 603];

export const AB_WRITE_TIMEOUT_MS = 20_000;
export const AB_SETUP_WATCHDOG_MS = 180_000;
export const LOCATION_MESSAGE_EXPIRY_SECONDS = 30 * 24 * 60 * 60;
export const LOG_MAX_CHARS = 1_000_000;

export const INCOMING_CALL_LOADING_TEXT = 'Incoming call...';
/** Incoming messages of these types raise a contact's unread count. */
export const unreadCounterTypes: ReadonlySet<string> = new Set(['text/html', 'text/plain', FILE]);
