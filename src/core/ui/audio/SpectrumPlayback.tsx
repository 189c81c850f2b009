import { type ReactElement, useMemo } from 'react';
import { type DecodedSpectrum, decodeSpectrum, type SpectrumRecord } from '../../../foundation/spectrumRecord';
import { SILENCE } from './smoothBands';
import { SpectrumBarsView } from './SpectrumBarsView';

export interface SpectrumPlaybackProps {
  /** Also as JSON. */
  spectrum?: SpectrumRecord | string | null;
  /** 0 to 1. */
  progress?: number;
  /** Counts more than `progress`. */
  positionSec?: number;
  durationSec?: number;
  width?: number;
  height?: number;
  label?: string;
  fLow?: number;
  fHigh?: number;
  ticksKHz?: readonly number[];
}

function read(spectrum: SpectrumRecord | string | null | undefined): DecodedSpectrum | null {
  try {
    const decoded = decodeSpectrum(typeof spectrum === 'string' ? JSON.parse(spectrum) : spectrum);
    return decoded && decoded.count > 0 ? decoded : null;
  } catch {
    return null;
  }
}

export function SpectrumPlayback({
  spectrum,
  progress = 0,
  positionSec,
  durationSec = 0,
  width = 240,
  height = 64,
  label = 'Spectrum',
  ...range
}: SpectrumPlaybackProps): ReactElement {
  const recorded = useMemo(() => read(spectrum), [spectrum]);
  const fLow = range.fLow || recorded?.fLow;
  const fHigh = range.fHigh || recorded?.fHigh;
  const ticksKHz = range.ticksKHz ?? recorded?.ticks;
  const bands =
    positionSec === undefined ? recorded?.frameAtProgress(progress, durationSec) : recorded?.frameAtTime(positionSec);
  return (
    <SpectrumBarsView
      bands={bands ?? SILENCE}
      width={width}
      height={height}
      label={label}
      {...(fLow ? { fLow } : {})}
      {...(fHigh ? { fHigh } : {})}
      {...(ticksKHz ? { ticksKHz } : {})}
    />
  );
}
