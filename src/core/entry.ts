import { installCrashCapture } from '../diagnostics/crashCapture';
import { nameThePhoneOnTheConsole } from '../foundation/consolePrefix';
import { DEFAULT_AUDIO_CODEC, DEFAULT_VIDEO_CODEC } from '../foundation/constants';
import { describeDevice } from '../foundation/deviceTexts';
import { timestampedLog } from '../foundation/log';
import { utils } from '../nuvrartc';

/** What has to be in place before the root is built: the phone is known from here on. */
export function prepareApp(): void {
  nameThePhoneOnTheConsole();
  installCrashCapture();
  describeDevice();
  utils.setPreferredVideoCodec(DEFAULT_VIDEO_CODEC);
  utils.setPreferredAudioCodec(DEFAULT_AUDIO_CODEC);
  timestampedLog('[video] preferred video codec at start =', DEFAULT_VIDEO_CODEC);
  timestampedLog('[audio] preferred audio codec at start =', DEFAULT_AUDIO_CODEC);
}
