import { useEffect, useState } from 'react';
import type { AudioBands } from '../../../platform/audioSpectrum';
import { phone } from '../../../platform/phone';
import { AudioSpectrum } from './AudioSpectrum';
import { SILENCE, smoothBands } from './smoothBands';

const silent = { bands: SILENCE, sampleRate: 0, nyquist: 0 };

/** What the microphone hears while `active`; the analysis runs only for as long. */
export function useMicAudioBands(active: boolean): typeof silent {
  const [heard, setHeard] = useState(silent);
  useEffect(() => {
    if (!active || !AudioSpectrum.available()) return;
    const listening = phone.events.on<AudioBands>('NuvraAudioBands', ({ bands, sampleRate = 0, nyquist = 0 }) => {
      if (bands) setHeard((held) => ({ bands: smoothBands(held.bands, bands), sampleRate, nyquist }));
    });
    AudioSpectrum.startMic().catch(() => undefined); // the bars stay at their minimum
    return () => {
      listening.remove();
      void AudioSpectrum.stopMic();
      setHeard(silent);
    };
  }, [active]);
  return heard;
}
