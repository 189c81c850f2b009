import { operations } from '../../core/operations';
import { phone } from '../../platform/phone';

const HANGUP_TONE_AFTER_MS = 300;
const VIBRATION_MS = 100;
const STOP_VIBRATION_AFTER_MS = 1000;

/** What the user hears and feels around a call. */
export const tones = operations({
  startRingback(): void {
    if (this.ringbackActive) return;
    this.ringbackActive = true;
    phone.callAudio.startRingback();
  },

  stopRingback(): void {
    phone.callAudio.stopRingback();
    this.ringbackActive = false;
  },

  playHangupTone(): void {
    this.owned.after(HANGUP_TONE_AFTER_MS, () => this.playBundledSound('hangup_tone.wav'));
  },

  stopRingtones(): void {
    phone.callAudio.stopRingtone();
    phone.sounds.cancelVibration();
  },

  /** The phone stops ringing. `_origin` names who asks. */
  hideInternalAlertPanel(_origin: string): void {
    this.stopRingtones();
  },

  /** Briefly. */
  vibrate(): void {
    phone.sounds.vibrate(VIBRATION_MS);
    this.app.owned.after(STOP_VIBRATION_AFTER_MS, () => phone.sounds.cancelVibration());
  },
});
