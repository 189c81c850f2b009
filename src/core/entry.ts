import { nameThePhoneOnTheConsole } from '../foundation/consolePrefix';
import { DEFAULT_AUDIO_CODEC, DEFAULT_VIDEO_CODEC } from '../foundation/constants';
import { describeDevice } from '../foundation/deviceTexts';
import { timestampedLog } from '../foundation/log';

/** What has to be in place before the root is built: the phone is known from here on. */
export function prepareApp(): void {
  nameThePhoneOnTheConsole();
  describeDevice();
  timestampedLog('[video] preferred video codec at start =', DEFAULT_VIDEO_CODEC);
  timestampedLog('[audio] preferred audio codec at start =', DEFAULT_AUDIO_CODEC);
}
