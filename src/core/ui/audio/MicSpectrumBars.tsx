import type { ReactElement } from 'react';
import { SpectrumBarsView } from './SpectrumBarsView';
import { useMicAudioBands } from './useMicAudioBands';

export interface MicSpectrumBarsProps {
  active?: boolean;
  width?: number;
  height?: number;
  label?: string;
}

export const MicSpectrumBars = ({
  active = true,
  width = 240,
  height = 64,
  label = 'Mic spectrum',
}: MicSpectrumBarsProps): ReactElement => (
  <SpectrumBarsView bands={useMicAudioBands(active).bands} width={width} height={height} label={label} />
);
