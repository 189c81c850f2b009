import type { SpectrumAnalysis } from '../../../src/platform/audioSpectrum';
import type { DeviceEvents } from '../../../src/platform/events';
import type { MediaEngine } from '../media/MediaEngine';
import { Bands, type Range, SAMPLE_RATE } from './bands';

const EVERY_MS = 50;
const microphoneRange: Range = { low: 1000, high: 16_000 };

/** Of the tracks that the run's media engine knows. */
export function audioSpectrum(media: MediaEngine, events: DeviceEvents, over: AbortSignal): SpectrumAnalysis {
  /** Answers the way to end it. */
  function analyse(track: MediaStreamTrack, range: Range): () => void {
    const context = new AudioContext({ sampleRate: SAMPLE_RATE });
    const bands = new Bands(context);
    new MediaStreamAudioSourceNode(context, { mediaStream: new MediaStream([track]) }).connect(bands.node);
    const report = (): void =>
      events.emit('NuvraAudioBands', {
        bands: bands.read(range),
        sampleRate: SAMPLE_RATE,
        nyquist: SAMPLE_RATE / 2,
      });
    const reporting = setInterval(report, EVERY_MS);
    return () => {
      clearInterval(reporting);
      void context.close();
    };
  }

  let endOfCall: (() => void) | null = null;
  let endOfMicrophone: (() => void) | null = null;
  /** A microphone that opens after it was stopped closes at once. */
  let attempt = 0;

  async function stop(): Promise<void> {
    endOfCall?.();
    endOfCall = null;
  }
  async function stopMic(): Promise<void> {
    attempt += 1;
    endOfMicrophone?.();
    endOfMicrophone = null;
  }
  over.addEventListener('abort', () => {
    void stop();
    void stopMic();
  });

  return {
    async start(pcId, trackId, fLow, fHigh) {
      await stop();
      const track = media.findTrack(pcId, trackId);
      if (!track) throw new Error('This track is gone');
      endOfCall = analyse(track, { low: fLow, high: fHigh });
      return true;
    },
    stop,
    async startMic() {
      await stopMic();
      const mine = attempt;
      const stream = await media.getUserMedia({ audio: true });
      const [track] = stream.getAudioTracks();
      if (mine !== attempt || !track) {
        track?.stop();
        return false;
      }
      const end = analyse(track, microphoneRange);
      endOfMicrophone = () => {
        end();
        track.stop();
      };
      return true;
    },
    stopMic,
  };
}
