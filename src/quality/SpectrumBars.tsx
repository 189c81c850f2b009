/*
 * Shows the remote voice's spectrum as bars for as long as it is active. The codec name picks a
 * frequency range, the hook starts the analyser over that range, and band events are smoothed into
 * one held frame that the view draws. Stopping puts the frame back to silence.
 */
import { type ReactElement, useEffect, useState } from 'react';
import { AudioSpectrum, type Receiving } from '../core/ui/audio/AudioSpectrum';
import { SILENCE, smoothBands } from '../core/ui/audio/smoothBands';
import { SpectrumBarsView } from '../core/ui/audio/SpectrumBarsView';
import type { BandFrame } from '../foundation/spectrumRecord';
import type { AudioBands } from '../platform/audioSpectrum';
import { phone } from '../platform/phone';
import { codecSpectrum } from './codecFeatures';

/** What the other side's voice is made of, for as long as somebody looks. */
export function useRemoteAudioBands(call: Receiving | null, active: boolean, fLow = 1000, fHigh = 16_000): BandFrame {
  const [bands, setBands] = useState<BandFrame>(SILENCE);
  useEffect(() => {
    if (!active || !call || !AudioSpectrum.available()) return;
    const listening = phone.events.on<AudioBands>('NuvraAudioBands', (event) => {
      // The updater gets the frame held at that moment, so the effect need not depend on bands and
      // start the analyser anew with each event.
      if (event.bands) setBands((held) => smoothBands(held, event.bands));
    });
    void AudioSpectrum.start(call, fLow, fHigh).catch(() => undefined);
    return () => {
      // Cleanup also runs when the call or the range changes, so bars of the old range do not
      // linger in the new one.
      listening.remove();
      void AudioSpectrum.stop();
      setBands(SILENCE);
    };
  }, [call, active, fLow, fHigh]);
  return bands;
}

export interface SpectrumBarsProps {
  call: Receiving | null;
  active?: boolean;
  codec?: string;
  width?: number;
  height?: number;
  label?: string;
}

export function SpectrumBars({
  active = true,
  call,
  codec = '',
  height = 70,
  label,
  width = 240,
}: SpectrumBarsProps): ReactElement {
  // The object may be new with each render, but the hook depends on its plain numbers, so an
  // unchanged codec restarts nothing.
  const { fHigh, fLow, ticks } = codecSpectrum(codec);
  return (
    <SpectrumBarsView
      bands={useRemoteAudioBands(call, active, fLow, fHigh)}
      fLow={fLow}
      fHigh={fHigh}
      ticksKHz={ticks}
      width={width}
      height={height}
      label={label ?? (codec ? `Remote · ${codec}` : 'Remote spectrum')}
    />
  );
}
