import { timestampedLog } from '../../foundation/log';
import { phone } from '../../platform/phone';
import type { RecorderState } from '../chat/audio/AudioRecorder';
import type { AudioPlayback } from '../chat/audio/audioMessages';
import { homeOperations } from './homeOperations';

/** Without a recorder on the screen, nothing happens. */
export const voiceMemos = homeOperations({
  onRecorderStateChange(changed: Partial<RecorderState>): void {
    this.setState(({ recorderState }) => ({ recorderState: { ...recorderState, ...changed } }));
  },

  recordAudio(): void {
    void this.audioRecorderRef.current?.recordAudio();
  },

  sendAudioFile(): void {
    void this.audioRecorderRef.current?.sendAudioFile();
  },

  deleteAudio(): void {
    this.audioRecorderRef.current?.deleteAudio();
  },

  stopAudioPlayer(): void {
    const hasRef = this.audioRecorderRef.current !== null;
    timestampedLog('[applog] [audio] [RB.stopAudioPlayer] clear recorder flag', `hasRef=${hasRef}`);
    this.audioRecorderRef.current?.stopAudioPlayer();
  },

  /** The chat hears of it too, and stops the bubble that plays. */
  onTopStopAudioPlayer(): void {
    timestampedLog(
      '[applog] [audio] [RB.onTopStopAudioPlayer]',
      'top Stop pressed — emit NuvraStopAudioPlayback + clear recorder flag',
    );
    phone.events.emit('NuvraStopAudioPlayback');
    this.stopAudioPlayer();
  },

  /** For another contact, or for none. */
  resetContact(): void {
    this.audioRecorderRef.current?.reset();
    this.setState({ searchString: '' });
  },

  _listenToMessageAudio(): void {
    this._owned.add(
      phone.events.on<AudioPlayback>('NuvraPlayMessageAudio', (message) =>
        this.audioRecorderRef.current?.playMessageAudio(message),
      ),
    );
    this._owned.add(
      phone.events.on('NuvraStopAudioPlayback', () => {
        if (this.state.recorderState.msgPlaybackActive) this.audioRecorderRef.current?.stopMessageAudio();
      }),
    );
  },

  async _refreshMicPermission(): Promise<void> {
    const answer = await phone.permissions.check('microphone').catch((error: Error) => {
      console.warn('[mic-perm] check failed', error.message);
    });
    // Who was never asked is asked by the first press.
    const micPermissionGranted = answer !== 'blocked' && answer !== 'unavailable';
    if (answer && micPermissionGranted !== this.state.micPermissionGranted) this.setState({ micPermissionGranted });
  },
});
