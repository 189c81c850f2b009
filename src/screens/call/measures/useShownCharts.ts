import { useState } from 'react';

export const levelCharts = ['Levels', 'Loss / RTT', 'Spectrum'] as const;

/** Which figures the user looks at: also after a turn of the phone. */
export interface ShownCharts {
  levelChart: (typeof levelCharts)[number];
  showNextLevelChart(): void;
  /** In the place of the gauge, where there is room for both. */
  hasTraffic: boolean;
  toggleTraffic(): void;
}

export function useShownCharts(): ShownCharts {
  const [place, setPlace] = useState(0);
  const [hasTraffic, setHasTraffic] = useState(false);
  return {
    levelChart: levelCharts[place % levelCharts.length]!,
    showNextLevelChart: () => setPlace(place + 1),
    hasTraffic,
    toggleTraffic: () => setHasTraffic(!hasTraffic),
  };
}
